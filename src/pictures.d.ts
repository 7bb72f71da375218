// Pictures and fonts that the bundler puts into the app.

declare module "*.jpg" {
  const picture: import("react-native").ImageSourcePropType;
  export default picture;
}

declare module "*.png" {
  const picture: import("react-native").ImageSourcePropType;
  export default picture;
}

declare module "*.ttf" {
  const font: number;
  export default font;
}
