// Fake of the static server's native module. The server runs as soon as it is started.

export const STATES = { ACTIVE: 0, CRASHED: 1, INACTIVE: 2, STARTING: 3, STOPPING: 4 };

export default class StaticServer {
  readonly port: number;
  constructor(options: { port: number }) {
    this.port = options.port || 49_152;
  }
  get origin() {
    return `http://127.0.0.1:${this.port}`;
  }
  async start() {
    return this.origin;
  }
  async stop() {}
  addStateListener() {
    return () => {};
  }
}
