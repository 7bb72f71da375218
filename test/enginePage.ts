// A page with an open book, for tests of what the app asks of it: it runs the app's scripts for real and notes each
// operation that they call.

export class EnginePage {
  readonly asked: [name: string, ...values: unknown[]][] = [];
  readonly posted: unknown[] = [];
  /** What every operation answers. */
  answer: () => unknown = () => undefined;

  readonly #operations = new Proxy(
    {},
    {
      get:
        (_, name) =>
        (...values: unknown[]) => {
          this.asked.push([String(name), ...values]);
          return this.answer();
        },
    },
  );
  readonly #window = {
    ReactNativeWebView: { postMessage: (text: string) => this.posted.push(JSON.parse(text)) },
  };

  readonly view = {
    injectJavaScript: (script: string) => {
      const run = new Function("window", "rendition", "Pavrik", script);
      run(this.#window, this.#operations, { BookHelper: this.#operations });
    },
    requestFocus: () => {},
  };
}
