// JavaScript, since Expo translates only the build steps themselves.

/**
 * Changes a place in a generated file; fails when a newer template no longer has it.
 * @param {string} content
 * @param {string} place
 * @param {string} replacement
 */
exports.replaceOnce = (content, place, replacement) => {
  if (!content.includes(place)) throw new Error(`The generated project has no "${place}"`);
  return content.replace(place, () => replacement);
};
