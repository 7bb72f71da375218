// Messages about taps, links, pictures and search on the page, and the engine's errors.

import { Linking } from "react-native";
import { checkWebView } from "@/components/import/checkWebView";
import { openConfirmSheet } from "@/components/sheets/sheetRequests";
import { i18n } from "@/locales/i18n";
import { CoverUtil } from "@/services/library/coverUtil";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { WebViewUtil } from "../bridge/webViewUtil";
import { areControlsShown, hideControls, toggleMenu } from "../session/controls";
import type { MessageHandlers } from "../session/readingSession";
import { keepWayBack } from "../session/wayBack";
import { turnPage } from "../turning/turnPage";
import { currentLocation } from "./position";

/**
 * The receiver awaits each handler and logs what it throws, so a failure here ends the handling of
 * that one message and leaves the session running.
 */
export const pageMessages: MessageHandlers = {
  // While the controls are shown, a tap on either side only hides them. The page turns on the next
  // tap, by -1 here and by 1 on the right.
  left: (_, session) => (areControlsShown() ? hideControls() : turnPage(session, -1, "tap")),
  right: (_, session) => (areControlsShown() ? hideControls() : turnPage(session, 1, "tap")),
  center: (_, session) => toggleMenu(session),
  "wheel-turn": ({ step }, session) => turnPage(session, step, "key"),

  drag: (drag, { drawnTurn }) => drawnTurn?.drag(drag),
  "get-progress": (_, { onEngineIdle }) => onEngineIdle?.(),

  swipe: (_, { reading, webView }) => {
    if (reading.mode === "scroll") WebViewUtil.generalAction(webView, "record", "record");
  },
  "scroll-bottom": (_, { webView }) => WebViewUtil.nextPage(webView),
  "scroll-top": (_, { webView }) => WebViewUtil.prevPage(webView),

  "search-hits": ({ term, hits }) => {
    const { searchTerm, searchResult } = useReaderStore.getState();
    // They may belong to the search before.
    if (term === searchTerm) useReaderStore.setState({ searchResult: [...(searchResult ?? []), ...hits] });
  },
  "search-result": ({ searchResult }) => useReaderStore.setState({ searchResult, searchTerm: "" }),
  "hit-shown": ({ top, bottom }, { screen }) => screen.setState({ hit: { top, bottom } }),
  "chapter-text": ({ text }, { screen }) => screen.setState({ chapterText: text }),
  "chapter-pages": ({ pages }) => useReaderStore.getState().setChapterPages(pages),

  "link-clicked": async (message, { book, screen }) => {
    const { external, href, isJump, redirectChapter, bookLocation, isShowMenu, footnote } = message;
    // Read before anything else, because the page change that follows a jump replaces this place.
    // A book without a saved place gives an empty object.
    const before = currentLocation(book.key) ?? {};
    if (isJump) useReaderStore.getState().setReturnPosition(before);
    if (redirectChapter) keepWayBack(book.key, bookLocation ?? before);
    // This is tested before `external`, so a link with both flags opens the sheet and not the
    // address. The text is set first, so that the sheet finds it when it opens.
    if (isShowMenu) {
      screen.setState({ footnote: footnote ?? "" });
      useManagerStore.getState().setCurrentSheet("footnoteSheet");
    } else if (external && href) {
      await openLink(href);
    }
  },

  "view-image": async ({ imgSrc }, session) => {
    if (!imgSrc) return;
    const imageFile = await CoverUtil.getImageUriFromBase64(imgSrc);
    // The reader can be closed while the picture is converted. Without this check the sheet would
    // still open afterwards.
    if (session.isClosed) return;
    // The list is emptied because `image-list` fills it separately. Otherwise the pictures of an
    // earlier chapter could stay beside this one.
    session.screen.setState({ imageSource: imgSrc, imageFile, chapterImageList: [] });
    useManagerStore.getState().setCurrentSheet("imageViewerSheet");
  },
  "image-list": ({ imageList }, { screen }) => screen.setState({ chapterImageList: imageList ?? [] }),

  "user-agent": ({ userAgent }) => checkWebView(userAgent),

  error: ({ error, message }, session) => {
    console.error(error);
    // Before the first page is visible, the screen shows the error and a way back.
    if (session.stage !== "shown") session.fail(message);
    else toast.error(i18n.t(message));
  },
};

/** Opens external links of a book, only with well-known schemes and after a confirmation. */
async function openLink(href: string): Promise<void> {
  if (!/^(https?|mailto|tel):/i.test(href)) return;
  if (!(await openConfirmSheet(i18n.t("Open {{address}}", { address: href }), "openLink"))) return;
  // A rejection, for example when no app handles the address, is logged here and doesn't reach the
  // message handler.
  await Linking.openURL(href).catch((error) => console.error("The link could not be opened", error));
}
