// Runs the account server in a process that kills itself after the n-th database write; the parent process sends n. The
// argument is the server's folder. A commit counts as a write, so a request's last write is right before its reply.

import { Database } from "../../server/base/database";
import { startServer } from "../../server/server";

let writesLeft = 0;

function afterWrite<Result>(result: Result): Result {
  writesLeft -= 1;
  if (writesLeft === 0) process.kill(process.pid, "SIGKILL");
  return result;
}

const { run, inOne } = Database.prototype;
Database.prototype.run = function (...statement) {
  return afterWrite(run.apply(this, statement));
};
Database.prototype.inOne = function <Result>(change: () => Result) {
  return afterWrite((inOne<Result>).call(this, change));
};

const tell = (message: string | number) => void process.send?.(message);

process.on("message", (writes) => {
  writesLeft = Number(writes);
  tell("ready");
});
process.on("disconnect", () => process.exit());
void startServer({ folder: process.argv[2] ?? "", address: "127.0.0.1", port: 0, print: tell }).then(
  ({ port }) => tell(port),
);
