#include "plano/alias_reference_update.h"

#include "core/sql_text.h"
#include "plano/host_database.h"
#include "workspace/i_qorin_application.h"

#include <algorithm>
#include <set>

namespace qorin {

namespace {

class AliasReferenceUpdate final : public DBDialogue {
public:
    explicit AliasReferenceUpdate(IQorinApplication& player) : DBDialogue(player)
    {
        ask("SELECT PRODUCT_CODE + '/' + COLOR_TEXTURE + '=' + REFERENCE as def FROM PRODUCT WHERE "
            "(PRODUCT_CODE IS NOT NULL) AND (PRODUCT_CODE <> '')",
            [this](std::string_view answer) {
                codeToReference_ = readPairs(answer);
                // A database that has failed answers nothing, and must not cost all aliases their references.
                if (std::any_of(codeToReference_.begin(), codeToReference_.end(),
                                [](const auto& product) { return !product.second.empty(); }))
                    askForAliases();
            });
    }

private:
    void askForAliases()
    {
        ask("SELECT EAN + '=' + PRODUCT_CODE + '/' + COLOR_TEXTURE as def FROM ALIAS WHERE "
            "(PRODUCT_CODE IS NOT NULL) AND (PRODUCT_CODE <> '')",
            [this](std::string_view answer) { queueReferenceUpdates(answer); });
    }

    void queueReferenceUpdates(std::string_view answer)
    {
        std::set<std::string_view, LessIgnoringCase> known; // only the first code of an EAN counts
        while (!answer.empty()) {
            std::string_view code = cutValue(answer);
            const std::string_view ean = cutAt(code, '=');
            if (!known.insert(ean).second)
                continue;
            const auto product = codeToReference_.find(Str(code));
            const bool isKnown = product != codeToReference_.end();
            if (code.empty() || (isKnown && product->second.empty()))
                continue;
            queueDBCommand(
                player_, "UPDATE ALIAS SET PRODUCT_REFERENCE = " + sqlQuote(isKnown ? product->second : "") +
                             " WHERE EAN = " + sqlQuote(ean));
        }
    }

    DBPairs codeToReference_;
};

} // namespace

void startAliasReferenceUpdate(IQorinApplication& player)
{
    player.getDatabase().dialogues.start(DBDialogues::AliasUpdate,
                                         std::make_unique<AliasReferenceUpdate>(player));
}

} // namespace qorin
