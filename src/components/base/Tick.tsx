// The check mark of a row with a checkbox. Screen readers get the state from the row's role.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";

export function Tick({ isTicked }: { isTicked: boolean }) {
  const { colors } = useTheme();
  return (
    <View
      style={[
        styles.tick,
        isTicked
          ? { backgroundColor: colors.text, borderColor: colors.text }
          : { borderColor: colors.notification },
      ]}
    >
      {isTicked && <Feather name="check" size={15} color={colors.card} />}
    </View>
  );
}

const styles = StyleSheet.create({
  tick: {
    width: 22,
    height: 22,
    borderRadius: 11,
    borderWidth: 1.5,
    alignItems: "center",
    justifyContent: "center",
  },
});
