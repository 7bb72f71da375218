// What Metro makes of `import()` for phones, whose whole app is one script.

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
