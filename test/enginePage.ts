// A fake page of the reader engine for tests. It executes the scripts that the app injects, and records which engine
// functions they call.

export class EnginePage {
  readonly asked: [name: string, ...values: unknown[]][] = [];
  readonly posted: unknown[] = [];
  /** The return value of every engine function. */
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
