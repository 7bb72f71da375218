// The subset of the "Material Community" icons that the app uses. The complete set has 7,000 icons.

import font from "@expo/vector-icons/build/vendor/react-native-vector-icons/Fonts/MaterialCommunityIcons.ttf";
import createIconSet from "@expo/vector-icons/createIconSet";

const letters = {
  android: 0xf0032,
  apple: 0xf0035,
  "bookmark-off-outline": 0xf09cf,
  "bookmark-outline": 0xf00c3,
  cellphone: 0xf011c,
  "checkbox-blank-circle-outline": 0xf0130,
  "checkbox-marked-circle": 0xf0133,
  monitor: 0xf0379,
  "star-four-points": 0xf0ae2,
  translate: 0xf05ca,
  web: 0xf059f,
};

export const MaterialIcons = createIconSet(letters, "material-community", font);
