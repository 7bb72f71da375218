// Simulates the player's surroundings: a clock, a book, an audio queue, and a voice that fails or is slow.

import { expect, it, vi } from "vitest";
import { OFFICIAL_ENGINE, type SpeechNode, SYSTEM_ENGINE } from "./clipList";
import { Player, type PlayerPorts, type PlayerView } from "./player";

vi.spyOn(console, "warn").mockImplementation(() => {});

/**
 * Decides how `makeClip` answers for a sentence: `fails`, `unpaid` and `down` reject, `refused`
 * resolves with null, and the others give a file. A `broken` file then fails in the queue.
 */
type Fate = "good" | "slow" | "loading" | "fails" | "unpaid" | "down" | "hangs" | "broken" | "refused";
/**
 * To be read against `PATIENCE` in clipList.ts: 24 seconds are too long for a service that has
 * answered before (20) but not for one that may still be loading its voice (60), and 600 outlast
 * them all.
 */
const delays: Partial<Record<Fate, number>> = { slow: 10_000, loading: 24_000, hangs: 600_000 };

/**
 * Implements the player's ports on a simulated clock in milliseconds. Whatever takes time goes
 * through `later`, and `run` fires those timers in order, so an hour of playback needs no real
 * waiting and the same input gives the same course of events.
 */
class World {
  /** What was played to the end, as "voice text". */
  readonly heard: string[] = [];
  readonly asked: string[] = [];
  readonly troubles: unknown[] = [];
  /** After how many sentences the audio player was released. */
  readonly releases: number[] = [];
  /**
   * Created before the fields below have their values, so `ports` has to hand out functions that
   * read them when called.
   */
  readonly player = new Player(this.ports());
  view: PlayerView = { nodes: null, index: 0, isPlaying: false, isWaiting: false };
  sounding: string | null = null;
  highlighted = "";
  voice = "A";
  mostAtOnce = 0;
  #atOnce = 0;
  now = 0;
  #timers: { at: number; action: () => void }[] = [];
  #queue: { mediaId: string; path: string }[] = [];
  #active = 0;
  #cancelSound = () => {};

  constructor(
    readonly book: string[][],
    readonly engine: string,
    readonly fateOf: (text: string) => Fate = () => "good",
  ) {}

  /**
   * Also fires timers that are set along the way, if they fall due in time. With timers at 200 and
   * 1,500, `run(1_000)` fires the first and ends with the clock at 1,000 and the second still
   * waiting.
   */
  async run(time: number, check = () => {}): Promise<void> {
    const end = this.now + time;
    for (;;) {
      // Lets promise callbacks set off by the last action run before the clock moves on.
      for (let turn = 0; turn < 4; turn++) await null;
      check();
      // The sort is stable, so timers due at the same time fire in the order in which they were
      // set.
      const [timer] = this.#timers.sort((a, b) => a.at - b.at);
      if (!timer || timer.at > end) break;
      this.#timers.shift();
      this.now = timer.at;
      timer.action();
    }
    this.now = end;
  }

  later(delay: number, action: () => void): () => void {
    const timer = { at: this.now + delay, action };
    this.#timers.push(timer);
    return () => {
      this.#timers = this.#timers.filter((other) => other !== timer);
    };
  }

  /**
   * Only a sound that reaches its end counts as heard. `sounding` is cleared before `onEnd`,
   * because that may start the next sound at once.
   */
  sound(name: string, onEnd: () => void): void {
    expect(this.sounding, "two sounds at once").toBeNull();
    this.sounding = name;
    this.#cancelSound = this.later(1_000, () => {
      this.heard.push(name);
      this.sounding = null;
      onEnd();
    });
  }

  silence(): void {
    // This may also be the pending failure of a broken clip, which then never reaches the player.
    this.#cancelSound();
    this.sounding = null;
  }

  playActive(): void {
    const path = this.#queue[this.#active]?.path ?? "";
    // Drops the voice and the space: `A c0s3` becomes `c0s3`.
    if (this.fateOf(path.slice(2)) === "broken") {
      this.#cancelSound = this.later(5, () => this.player.clipFailed(new Error("broken")));
      return;
    }
    this.sound(path, () => {
      const next = this.#queue[this.#active + 1];
      if (!next) return this.player.queueEnded();
      // The queue moves on by itself, and the player is told of the next clip only after it has
      // been started.
      this.#active += 1;
      this.playActive();
      this.player.clipBegan(next.mediaId);
    });
  }

  makeClip({ text, speechVoice }: SpeechNode, _: boolean, signal: AbortSignal): Promise<string | null> {
    this.asked.push(text);
    this.mostAtOnce = Math.max(this.mostAtOnce, ++this.#atOnce);
    const fate = this.fateOf(text);
    // `ClipList` aborts the signal of a settled request too, so this counts down for finished
    // requests as well as for abandoned ones.
    signal.addEventListener("abort", () => (this.#atOnce -= 1));
    // The varying delay lets answers overtake one another: the tenth request takes 420 ms, the
    // eleventh 57. An abort does not stop the timer, so answers also arrive for requests already
    // given up.
    return new Promise((resolve, reject) =>
      this.later(delays[fate] ?? 50 + ((this.asked.length * 37) % 400), () => {
        if (["fails", "unpaid", "down"].includes(fate)) reject(new Error(fate));
        else resolve(fate === "refused" ? null : `${speechVoice} ${text}`);
      }),
    );
  }

  ports(): PlayerPorts {
    return {
      later: (delay, action) => this.later(delay, action),
      makeClip: (...order) => this.makeClip(...order),
      remedyFor(error) {
        const fate = error instanceof Error && error.message;
        return fate === "unpaid" ? "user" : fate === "fails" ? "otherText" : "time";
      },
      release: () => {},
      makeNodes: ({ blocks }) => {
        // The voice is read before the delay, so a change during those 100 ms does not reach these
        // nodes.
        const voice = { speechVoice: this.voice, speechEngine: this.engine };
        const nodes = blocks.flat().map((text) => ({ text, speechText: text, ...voice }));
        return new Promise((resolve) => this.later(100, () => resolve(nodes)));
      },
      queue: {
        add: (mediaId, path) => this.#queue.push({ mediaId, path }),
        skipTo: (position) => (this.#active = position),
        play: () => this.playActive(),
        pause: () => this.silence(),
        clear: () => {
          this.silence();
          [this.#queue, this.#active] = [[], 0];
        },
        release: () => this.releases.push(this.heard.length),
      },
      voice: {
        // Says only the first of the sentences offered, under the name that its clip would have.
        speak: ([node], onEnd) => this.sound(`${node?.speechVoice} ${node?.text}`, onEnd),
        stop: () => this.silence(),
      },
      book: {
        chapterCount: () => this.book.length,
        requestChapter: (index = 0) => {
          // The reader reports a chapter more than once.
          const tell = () => this.player.receiveChapter({ index, blocks: [this.book[index] ?? []] }, 0);
          for (const delay of [200, 200]) this.later(delay, tell);
        },
        follow: (_, nodes, index) => (this.highlighted = nodes[index]?.text ?? ""),
        mark: () => {},
      },
      show: (view) => (this.view = view),
      giveUp: (error) => this.troubles.push(error),
    };
  }
}

/**
 * `bookOf(2, 0, 1)` gives `c0s0` and `c0s1`, then an empty chapter, then `c2s0`. No text occurs
 * twice, so the tests can find a position by its text.
 */
const bookOf = (...lengths: number[]) =>
  lengths.map((length, chapter) => Array.from({ length }, (_, at) => `c${chapter}s${at}`));

/**
 * Gives whole numbers from 0 to `below` - 1, the same ones for the same seed, so a failing seed
 * can be repeated.
 */
function randomFrom(seed: number): (below: number) => number {
  let state = seed * 2_654_435_761;
  return (below) => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
}

const engines = [SYSTEM_ENGINE, OFFICIAL_ENGINE, "a-voice-plugin"];

it.each(engines)("%s: speaks what has a sound once and in order, whatever is pressed", async (engine) => {
  for (let seed = 1; seed <= 60; seed++) {
    const random = randomFrom(seed);
    // Empty chapters at the start, in the middle and at the end have to be passed over.
    const book = bookOf(0, 30, 0, 0, 1, 45, 12, 0);
    const all = book.flat();
    const hang = engine === SYSTEM_ENGINE ? "hangs" : "slow";
    const troubles: Fate[] = ["fails", "fails", "fails", "slow", hang, "broken"];
    // Only the draws 0 to 5 out of 30 pick a trouble, so about four sentences in five are good.
    const fates = new Map(all.map((text) => [text, troubles[random(30)] ?? "good"]));
    const world = new World(book, engine, (text) => fates.get(text) ?? "good");
    const { player } = world;
    // The device speaks directly what it cannot write to a file.
    const hasSound = (text: string) => engine === SYSTEM_ENGINE || /good|slow/.test(fates.get(text) ?? "");
    // The position in `all` from which the next sentence to be heard is sought.
    let due = 0;
    let counted = 0;
    let isPaused = false;
    const check = () => {
      for (const name of world.heard.slice(counted)) {
        // Passes over sentences without a sound; any other gap, repetition or wrong order shows up
        // as a wrong name. `run` checks before it returns, so everything heard is compared before
        // the next press changes the voice or `due`.
        due = all.findIndex((text, at) => at >= due && hasSound(text));
        expect(name, `seed ${seed}`).toBe(`${world.voice} ${all[due++]}`);
      }
      counted = world.heard.length;
      const text = world.sounding?.slice(2);
      if (text && (isPaused || text !== world.highlighted)) expect.fail(`seed ${seed}: ${text} sounds`);
    };
    const jump = (to: (index: number, length: number) => number, press: (index: number) => void) => {
      const { nodes, index } = world.view;
      const target = to(index, nodes?.length ?? 0);
      if (!nodes?.[target]) return;
      // The target is expected next, even if it has been heard before.
      due = all.indexOf(nodes[target].text);
      press(target);
    };
    const toggle = () => {
      isPaused = !isPaused;
      if (isPaused) player.pause();
      else player.play();
    };
    const presses = [
      toggle,
      toggle,
      () =>
        jump(
          (index) => index + 1,
          () => player.next(),
        ),
      () =>
        jump(
          (index) => index - 1,
          () => player.prev(),
        ),
      () =>
        jump(
          (_, length) => random(length),
          (index) => player.select(index),
        ),
      () => {
        // `due` stays as it is, so an interrupted sentence is expected again in the new voice.
        world.voice = world.voice === "A" ? "B" : "A";
        player.refresh();
      },
    ];

    player.play();
    for (let count = 0; count < 40 && (isPaused || world.view.isPlaying); count++) {
      presses[random(presses.length)]?.();
      await world.run([0, 100, 1_000, 4_000][random(4)] ?? 0, check);
    }
    if (seed % 4 === 0) {
      // Makes `check` fail on any sound after the reset.
      isPaused = true;
      player.reset();
    } else if (isPaused) toggle();
    await world.run(3_600_000, check);
    if (!isPaused) expect(all.slice(due).filter(hasSound), `seed ${seed}`).toEqual([]);
    expect(world, `seed ${seed}`).toMatchObject({ sounding: null, troubles: [], view: { isPlaying: false } });
  }
});

it.each([
  [OFFICIAL_ENGINE, 10],
  ["a-voice-plugin", 1],
])("%s: begins at the chosen sentence, and works twenty ahead, %i at a time", async (engine, most) => {
  const [sentences = []] = bookOf(200);
  // Its ten seconds outlast the nine of the run below, so playback has to wait after the first
  // sentence.
  const world = new World([sentences], engine, (text) => (text === "c0s101" ? "slow" : "good"));
  world.player.receiveChapter({ index: 0, blocks: [sentences] }, 100);
  await world.run(1_000);
  expect(world.asked).toEqual([]);
  world.player.play();
  await world.run(9_000);
  expect(world.heard).toEqual(["A c0s100"]);
  expect(world.view.isWaiting).toBe(true);
  // With ten at a time these are sentence 100, the current 101 and the twenty after it, up to 121.
  // With one at a time, the slow request for 101 holds up the rest.
  expect(world.asked).toEqual(sentences.slice(100, most === 1 ? 102 : 122));
  expect(world.mostAtOnce).toBe(most);
});

// Each row has the fate, the number of errors passed to `giveUp` and the most requests allowed
// before the pause. An unpaid service may be asked just once, as `ClipList` counts that error as
// lasting from the start.
it.each([
  ["fails", 1, 6],
  ["unpaid", 1, 1],
  ["refused", 0, 6],
] as const)("pauses where a voice %s for good, and goes on there later", async (trouble, told, mostAsked) => {
  let fate: Fate = trouble;
  const book = bookOf(12, 3);
  const world = new World(book, "a-voice-plugin", () => fate);
  world.player.play();
  await world.run(100_000);
  expect(world.view).toMatchObject({ isPlaying: false, index: 0 });
  expect(world.troubles).toHaveLength(told);
  expect(world.asked.length).toBeLessThanOrEqual(mostAsked);
  fate = "good";
  world.player.play();
  await world.run(100_000);
  expect(world.heard).toEqual(book.flat().map((text) => `A ${text}`));
  // While its screen is off, a phone would not let the app start playback again.
  expect(world.releases).toEqual([book.flat().length]);
});

// The fate depends on when a clip is requested, so a retry can succeed where the first try failed.
it.each<[string, (now: number) => Fate]>([
  ["a second of errors", (now) => (now > 5_000 && now < 6_000 ? "down" : "good")],
  ["twenty seconds of errors from the start", (now) => (now < 20_000 ? "down" : "good")],
  ["errors every other time", (now) => (now % 2 ? "down" : "good")],
  ["a voice that is loaded first", (now) => (now < 100 ? "loading" : "good")],
  ["a while without an answer", (now) => (now > 5_000 && now < 20_000 ? "hangs" : "good")],
])("loses no sentence to %s", async (_, fateAt) => {
  // Leaves out the device, whose failed clips become `direct` instead of being retried.
  for (const engine of engines.slice(1)) {
    const book = bookOf(12, 3);
    const world = new World(book, engine, () => fateAt(world.now));
    world.player.play();
    await world.run(200_000);
    expect(world.heard, engine).toEqual(book.flat().map((text) => `A ${text}`));
    expect(world.troubles).toEqual([]);
  }
});

it.each<Fate>(["hangs", "down", "fails", "unpaid", "broken"])(
  "gives up at a chapter's end and stays there when the voice %s",
  async (fate) => {
    const book = bookOf(4, 3);
    // From `c0s2` on no sentence can be played, not even in the next chapter, so skipping ahead
    // leads nowhere.
    const world = new World(book, "a-voice-plugin", (text) => (/c0s0|c0s1/.test(text) ? "good" : fate));
    const told: unknown[] = [];
    world.player.play();
    await world.run(200_000, () => world.view.isWaiting && told.push(world.view.trouble));
    if (fate !== "broken" && fate !== "unpaid") expect(told).toContainEqual(expect.any(Error));
    expect(world.troubles).toHaveLength(1);
    // The position stays at the first sentence that could not be played, though later ones may
    // have been tried.
    expect(world.view).toMatchObject({ isPlaying: false, index: 2 });
    expect(world.highlighted).toBe("c0s2");
  },
);
