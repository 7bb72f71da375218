// Scroll mode: the user scrolls a chapter by finger, wheel or keys, or starts automatic scrolling.

import type { Feature } from "../feature";
import { FixedReader } from "../fixedReader";
import { post } from "../host";
import type { YesNo } from "../protocol";
import type { Reader, Scroller } from "../reader";
import type { PageView } from "../view/pageView";

/** Scrolling has ended after this time without movement. */
const restTime = 150;
/** Interval at which the place is reported until then: the book may be left while its text still glides. */
const glideTime = 200;
/** Distance to scroll past the end of a chapter to open the next one. */
const pull = 70;
/** Number of screens that are laid out ahead. */
const ahead = 3;
/** Interval at which the place is reported during automatic scrolling, which never pauses. */
const reportTime = 1000;

export function scrolling(reader: Reader): Feature {
  let isByReader = false;
  let isTouched = false;
  let hasScrolled = false;
  let rest: ReturnType<typeof setTimeout> | undefined;
  let glide: ReturnType<typeof setTimeout> | undefined;
  let auto: AutoScroll | undefined;

  const begin = () => {
    isByReader = true;
  };
  const touch = () => {
    isTouched = true;
    begin();
  };
  const awaitRest = () => {
    clearTimeout(rest);
    rest = setTimeout(() => isByReader && !isTouched && reader.scroller && settle(), restTime);
  };
  const scrolled = () => {
    if (!isByReader) return;
    hasScrolled = true;
    awaitRest();
    glide ??= setTimeout(() => {
      glide = undefined;
      if (isByReader && !isTouched && reader.scroller) reader.do(tellPlace);
    }, glideTime);
  };
  const lift = () => {
    isTouched = false;
    // A tap is no move, and would end the way back after a jump.
    if (hasScrolled) awaitRest();
  };

  const attach = (view: PageView) => {
    const doc = view.document;
    const isOn = () => reader.view === view && view.isScrolled;
    // A strip of fixed pages may be followed by chapters of flowing text.
    const isPulled = () => (view.isEmpty || view.isScrolled ? isOn() : isMixed && reader.scroller === strip);
    const pulled = pullWatcher(() => reader.scroller);

    doc.addEventListener("scroll", () => {
      if (!isOn() || !isByReader) return;
      unrollAhead(reader, view);
      scrolled();
    });
    const turnWheel = (event: WheelEvent) => {
      begin();
      if (isPulled()) pulled(event.deltaY || event.deltaX);
    };
    doc.addEventListener("wheel", turnWheel, { passive: true });
    doc.addEventListener("keydown", begin);
    let last = 0;
    const along = (finger: Touch | undefined) =>
      view.flow === "vertical" ? -(finger?.clientX ?? 0) : (finger?.clientY ?? 0);
    doc.addEventListener(
      "touchstart",
      (event) => {
        touch();
        last = along(event.touches[0]);
      },
      { passive: true },
    );
    doc.addEventListener(
      "touchmove",
      (event) => {
        const at = along(event.touches[0]);
        if (isPulled() && event.touches.length === 1) pulled(last - at);
        last = at;
      },
      { passive: true },
    );
    doc.addEventListener("touchend", lift, { passive: true });
    doc.addEventListener("touchcancel", lift, { passive: true });
  };

  const tellPlace = async () => {
    await reader.followScroll();
    const bookLocation = reader.updatePlace();
    if (bookLocation) post({ event: "scroll-text", bookLocation });
    return bookLocation;
  };

  /** Called when scrolling has ended elsewhere: the app saves the place and then asks for a record of it. */
  const settle = () => {
    isByReader = false;
    hasScrolled = false;
    reader.do(async () => {
      if (await tellPlace()) post({ event: "swipe" });
    });
  };

  const strip = reader instanceof FixedReader && reader.strip.isScrolled ? reader.strip : undefined;
  const isMixed = strip !== undefined && reader.book.sections.some(({ layout }) => layout);
  if (strip) {
    // Covers gaps, margins and pages without a frame.
    const listen = (event: string, listener: () => void) =>
      strip.element.addEventListener(event, listener, { passive: true });
    listen("wheel", begin);
    const pulled = pullWatcher(() => (isMixed ? strip : undefined));
    strip.element.addEventListener("wheel", ({ deltaY }) => pulled(deltaY), { passive: true });
    listen("touchstart", touch);
    listen("touchend", lift);
    listen("touchcancel", lift);
  }
  let lastPage = 0;
  strip?.element.addEventListener("scroll", () => {
    if (strip.viewpoint.page !== lastPage) {
      lastPage = strip.viewpoint.page;
      reader.do(() => reader.followScroll());
    }
    scrolled();
  });

  const run = (rate: number, flag: YesNo, isMine: boolean) => {
    if (!isMine) return;
    if (auto) auto.stop();
    if (auto && flag === "no") reader.do(() => reader.report());
    auto =
      flag === "yes" && reader.options.readerMode === "scroll" ? new AutoScroll(reader, rate) : undefined;
  };

  return {
    attach,
    moved: () => {
      isByReader = false;
      hasScrolled = false;
    },
    close: () => {
      clearTimeout(rest);
      clearTimeout(glide);
      auto?.stop();
    },
    operations: {
      record: () => reader.do(() => reader.report()),
      // The app calls both operations for every book, so each must know which books are its own.
      autoScroll: (rate, flag) => run(rate, flag, reader.book.layout === "reflowable"),
      autoScrollPDF: (flag) => run(0.5, flag, reader.book.layout === "pre-paginated"),
    },
  };
}

/** Lays out the text above and below the viewport before the user gets there. */
function unrollAhead(reader: Reader, view: PageView): void {
  const { before, after, screen } = view.room();
  if (after < ahead * screen)
    reader.do(() => reader.view === view && view.room().after < ahead * screen && reader.extend(1));
  if (before < ahead * screen)
    reader.do(() => reader.view === view && view.room().before < ahead * screen && reader.extend(-1));
}

/** Tells the app, once for each attempt, when the user scrolls on past the end or start of the chapter. */
function pullWatcher(scroller: () => Scroller | undefined): (distance: number) => void {
  let sum = 0;
  let lastTime = 0;
  return (distance) => {
    const now = Date.now();
    const isOver = distance > 0 ? scroller()?.isAtEnd : scroller()?.isAtStart;
    // The momentum of the scroll that has reached the end does not count.
    if (!isOver || now - lastTime > 1000 || Math.sign(distance) !== Math.sign(sum)) sum = 0;
    if (isOver) sum += distance;
    lastTime = now;
    if (Math.abs(sum) < pull) return;
    post({ event: sum > 0 ? "scroll-bottom" : "scroll-top" });
    sum = 0;
  };
}

class AutoScroll {
  #frame = 0;
  #last = 0;
  #unreported = 0;
  #told = "";
  #rest = 0;

  constructor(
    readonly reader: Reader,
    readonly rate: number,
  ) {
    this.#frame = requestAnimationFrame((time) => this.#run(time));
  }

  stop(): void {
    cancelAnimationFrame(this.#frame);
  }

  #run(time: number): void {
    this.#frame = requestAnimationFrame((next) => this.#run(next));
    const { scroller, view } = this.reader;
    const passed = this.#last ? Math.min(time - this.#last, 100) : 0;
    this.#last = time;
    if (!scroller) return;
    this.#unreported += passed;
    if (this.#unreported >= reportTime) {
      this.#unreported = 0;
      this.reader.do(() => this.#report());
    }
    // From one line in ten seconds to four lines a second.
    const speed = 3 + 110 * Math.max(0, Math.min(1, this.rate || 0)) ** 2;
    this.#rest += (speed * passed) / 1000;
    if (scroller.isAtEnd) {
      // Leaves time to read the last screen before the next chapter opens.
      if (this.#rest > scroller.room().screen * 0.8) {
        this.#rest = 0;
        this.reader.do(() => this.reader.turn(1));
      }
      return;
    }
    if (view?.isScrolled) unrollAhead(this.reader, view);
    const whole = Math.floor(this.#rest * devicePixelRatio) / devicePixelRatio;
    if (whole > 0) {
      scroller.scrollBy(whole);
      this.#rest -= whole;
    }
  }

  #report(): void {
    const bookLocation = this.reader.updatePlace();
    const { view } = this.reader;
    if (!bookLocation || !view) return;
    const place = [bookLocation.chapterDocIndex, bookLocation.count, bookLocation.percentage].join();
    if (place !== this.#told)
      post({ event: "scroll-text", bookLocation, progress: this.reader.progress(view) });
    this.#told = place;
  }
}
