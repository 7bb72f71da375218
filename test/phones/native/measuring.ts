// Fake of the measuring methods of native views. Every view is as large as the screen.

const screen = { x: 0, y: 0, width: 400, height: 800 };
const { x, y, width, height } = screen;

export default {
  measure: (tell: (...place: number[]) => void) => tell(x, y, width, height, x, y),
  measureInWindow: (tell: (...place: number[]) => void) => tell(x, y, width, height),
  measureLayout: (_of: object, tell: (...place: number[]) => void) => tell(x, y, width, height),
  getBoundingClientRect: () => screen,
  setNativeProps() {},
  focus() {},
  blur() {},
};
