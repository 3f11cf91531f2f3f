// A player without a window: a universe to run statements on, and what they report.
#pragma once

#include "api/statement.h"
#include "files/qor_uni_history.h"
#include "plano/host_database.h"
#include "platform/message_box.h"
#include "scene/qor_universe.h"
#include "view/qorin_view.h"
#include "workspace/i_qorin_application.h"
#include "workspace/player_settings.h"

#include <vector>

namespace qorin {

class FakePlayer : public IQorinApplication {
public:
    explicit FakePlayer(std::string_view name = {}) { settings.name = name; }

    // The result, and behind "!!" each report about this statement: '0 !! No current element'.
    Str run(std::string_view statement)
    {
        log_.clear();
        Str answer = runStatement(*this, statement);
        const Str beginning = Str(statement) + " : ";
        for (const Str& line : log_)
            if (line.starts_with(beginning))
                answer.append(answer.empty() ? "!! " : " !! ").append(line, beginning.size());
        return answer;
    }

    const std::vector<Str>& getLog() const { return log_; }

    QorUniverse universe;
    PlayerSettings settings;

    std::shared_ptr<const void> hold() override { return nullptr; }
    QorUniverse* getUniverse() override { return &universe; }
    IQorinView& getView() override { return view_; }
    PlayerSettings& getSettings() override { return settings; }
    int getNumber() const override { return 1; }
    void modelOpened() override {}
    bool mayShowFrames() const override { return true; }
    void openModelAsync(std::string_view, const ScriptSource&) override {}
    void addModelAsync(std::string_view, const ScriptSource&) override {}
    Str resolvePath(std::string_view path) const override { return Str(path); }
    Str askForFile(const FileDialog&) override { return {}; }
    std::optional<Color24> askForColor(Color24) override { return {}; }
    Str askForPassword() override { return {}; }
    void setUniverse(std::unique_ptr<QorUniverse>) override {}
    void log(std::string_view line) override { log_.emplace_back(line); }
    void trace(std::string_view) override {}
    void fireEvent(std::string_view, EventMode) override {}
    void runScript(std::string_view text, const ScriptSource& source = HostStatement) override
    {
        for (Str rest(text); !rest.empty();)
            if (const Str statement = cutAt(rest, ';'); !statement.empty())
                runStatement(*this, statement, source);
    }
    float getAverageRefreshDelay() const override { return 0; }
    void clearRefreshDelays() override {}
    void keyEvent(int, bool) override {}
    void showBusy(bool) override {}
    Answer showMessageBox(const MessageBox&) override { return Answer::No; }
    void showContextMenu() override {}
    void requestTickWithin(int) override {}
    void undo() override {}
    std::optional<QorUniHistory>& getUndoHistory() override { return undoHistory_; }
    void setPlanoEnabled(bool) override {}
    Planogram* getPlanogram() override { return nullptr; }
    HostDatabase& getDatabase() override { return database_; }

private:
    QorinView view_{nullptr, *this};
    std::vector<Str> log_;
    HostDatabase database_;
    std::optional<QorUniHistory> undoHistory_;
};

} // namespace qorin
