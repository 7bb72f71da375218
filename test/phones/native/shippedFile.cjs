// Replaces an imported asset by its path, where the bundler would register the file.

const { pathToFileURL } = require("node:url");

module.exports = {
  process: (_source, path) => ({ code: `module.exports = ${JSON.stringify(pathToFileURL(path).href)};` }),
};
