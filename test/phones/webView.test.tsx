/*
 * Mounts the app's native web view and plays the part of the platform: events are fired by calling
 * the props of the element with the test ID "web view", and time passes only through fake timers.
 * `open` makes a new mount for each test and gathers messages and keys in one list, in order of
 * arrival. The tests then check which messages and addresses are accepted, and how often the page
 * is loaded again before an error is reported.
 */
import { expect, it, jest } from "@jest/globals";
import { act, type RenderAPI, render } from "@testing-library/react-native";
import { createRef } from "react";
import type { WebViewHandle, WebViewKey } from "@/device/pages/webView";
import { WebView } from "@/device/pages/webView.native";

const uri = "http://127.0.0.1:3456/secret/nodep.html?width=400";

function open() {
  // Must come before `render`, so that timers set while mounting are already under the test's
  // control.
  jest.useFakeTimers();
  const view = createRef<WebViewHandle>();
  const heard: (string | WebViewKey)[] = [];
  const onError = jest.fn();
  const onLoadStart = jest.fn();
  const hear = (said: string | WebViewKey) => void heard.push(said);
  const screen: RenderAPI = render(
    <WebView
      ref={view}
      uri={uri}
      title="A book"
      onMessage={hear}
      onKey={hear}
      onError={onError}
      onLoadStart={onLoadStart}
    />,
  );
  /** Fires an event of the native view. */
  const tell = (event: string, nativeEvent = {}) =>
    act(() => screen.getByTestId("web view").props[event]({ nativeEvent }));
  // `act` applies the state changes that the timers cause, so the next lookup by test ID sees the
  // new render.
  const wait = (time: number) => act(() => jest.advanceTimersByTime(time));
  return { screen, view, heard, tell, wait, onError, onLoadStart };
}

it("accepts messages only from its own page, and does not follow links", () => {
  const { screen, heard, tell } = open();
  // A bare origin without a path counts as the page's own.
  tell("onMessage", { url: "http://127.0.0.1:3456", data: "of the page" });
  tell("onMessage", { url: "https://elsewhere.example/", data: "of another" });
  tell("onMessage", { url: "null", data: "of a frame without an origin" });
  tell("onMessage", { url: uri, data: 'veldoKey{"key":"a","shift":false,"handled":false}' });
  expect(heard).toEqual(["of the page", { key: "a", shift: false, handled: false }]);

  const { onShouldStartLoadWithRequest: mayLoad } = screen.getByTestId("web view").props;
  const own = [uri, `${uri}#here`, "about:srcdoc", "blob:http://127.0.0.1:3456/1"];
  // The second address shares the page's origin but has another path, so comparing origins is not
  // enough for navigation.
  const foreign = ["https://elsewhere.example/", "http://127.0.0.1:3456/secret/dav/book.html", "tel:1"];
  // Filtering for the wrongly judged addresses makes a failure name them.
  expect(own.filter((url) => !mayLoad({ url }))).toEqual([]);
  expect(foreign.filter((url) => mayLoad({ url }))).toEqual([]);
});

it("reloads a page whose process the system has killed, or that the server could not serve yet", () => {
  const { view, tell, wait, onError, onLoadStart } = open();
  tell("onContentProcessDidTerminate");
  wait(1_000);
  expect(onLoadStart).toHaveBeenCalledTimes(2);
  expect(view.current).not.toBeNull();
  for (let tries = 0; tries < 10; tries++) {
    tell("onError");
    wait(1_000);
  }
  // One load from the mount, one after the killed process and one for each of ten errors make 12.
  // The eleventh error is the first to reach `onError`.
  expect(onLoadStart).toHaveBeenCalledTimes(12);
  expect(onError).not.toHaveBeenCalled();
  tell("onError");
  expect(onError).toHaveBeenCalledTimes(1);
});
