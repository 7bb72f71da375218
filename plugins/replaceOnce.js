// Plain JavaScript, because Expo compiles only the plugin files themselves, not their imports.

/**
 * Replaces a passage of a generated file. Throws if it is missing, for example after an update of Expo's template.
 * @param {string} content
 * @param {string} place
 * @param {string} replacement
 */
exports.replaceOnce = (content, place, replacement) => {
  if (!content.includes(place)) throw new Error(`The generated project has no "${place}"`);
  return content.replace(place, () => replacement);
};
