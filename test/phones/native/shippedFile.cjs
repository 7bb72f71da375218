// What the bundler makes of a shipped file: here its own address.

const { pathToFileURL } = require("node:url");

module.exports = {
  process: (_source, path) => ({ code: `module.exports = ${JSON.stringify(pathToFileURL(path).href)};` }),
};
