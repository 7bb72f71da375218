// Replaces `import()` as Metro does for phones, where the whole app is a single bundle.

module.exports = ({ template }) => {
  const load = template.expression(`
    Promise.resolve().then(() => {
      const loaded = require(%%name%%);
      return loaded.__esModule ? loaded : { ...loaded, default: loaded };
    })
  `);
  return {
    visitor: {
      CallExpression(path) {
        if (path.get("callee").isImport()) path.replaceWith(load({ name: path.node.arguments[0] }));
      },
    },
  };
};
