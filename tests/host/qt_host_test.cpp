// What a Qt host meets, offscreen.
#include "tests/os/local_server.h"

#include <QApplication>
#include <QWidget>
#include <gtest/gtest.h>
#include <qorin3dsharp.h>

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <memory>

namespace {

int argumentCount = 1;
char name[] = "host";
char* arguments[] = {name, nullptr};

void* idOf(const QWidget& widget) { return reinterpret_cast<void*>(widget.winId()); }

void* createPlayer(const QWidget& window)
{
    return CreateQorinPlayer(idOf(window), nullptr, nullptr, nullptr);
}

std::size_t panesIn(const QWidget& window) { return window.findChildren<QWidget*>().size(); }

void expectEmptyResult(void* player, const char* statement)
{
    char16_t* result = QorinPlayerDo(player, statement);
    ASSERT_TRUE(result);
    std::uint32_t bytes = 1;
    std::memcpy(&bytes, reinterpret_cast<const char*>(result) - sizeof bytes, sizeof bytes);
    EXPECT_EQ(bytes, 0u);
    EXPECT_EQ(result[0], u'\0');
    QorinFreeText(result);
}

template <typename Application>
void expectRefusal()
{
    const Application application(argumentCount, arguments);
    EXPECT_FALSE(CreateQorinPlayer(reinterpret_cast<void*>(1), nullptr, nullptr, nullptr));
}

TEST(QtHost, WithoutWidgetsGetsNoPlayer)
{
    expectRefusal<QCoreApplication>();
    expectRefusal<QGuiApplication>();
}

TEST(QtHost, MayUseHandlesInAnyOrder)
{
    const QApplication application(argumentCount, arguments);
    QWidget window;
    void* first = createPlayer(window);
    ASSERT_TRUE(first);
    EXPECT_EQ(panesIn(window), 1u);
    DestroyQorinPlayer(first);
    EXPECT_EQ(panesIn(window), 0u);

    void* second = createPlayer(window);
    ASSERT_TRUE(second);
    DestroyQorinPlayer(first);
    DestroyQorinPlayer(nullptr);
    EXPECT_EQ(panesIn(window), 1u);
    for (void* handle : {first, second, static_cast<void*>(nullptr)}) {
        expectEmptyResult(handle, "");
        expectEmptyResult(handle, nullptr);
    }
    DestroyQorinPlayer(second);
    QorinFreeText(nullptr);
}

TEST(QtHost, MayDestroyItsWindowBeforeThePlayer)
{
    const QApplication application(argumentCount, arguments);
    auto window = std::make_unique<QWidget>();
    window->show();
    void* player = createPlayer(*window);
    ASSERT_TRUE(player);
    window.reset();
    expectEmptyResult(player, "Player Name");
    DestroyQorinPlayer(player);
}

// What transfers stand on is taken down then, also under one that is under way.
TEST(QtHost, MayEndWithALivePlayerWhileAModelIsOnItsWay)
{
    const auto end = [] {
        qputenv("XDG_CACHE_HOME", testing::TempDir().c_str());
        const QApplication application(argumentCount, arguments);
        QWidget window;
        window.show();
        void* player = createPlayer(window);
        const qorin::Listener server;
        QorinFreeText(QorinPlayerDo(player, ("Model OpenAsync 'https://" + server.host + "/a.qmo'").c_str()));
        server.waitForCall();
        std::exit(player ? 0 : 1);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}

} // namespace
