import { useLocalSearchParams } from "expo-router";
import { BareScreen } from "@/components/base/BareScreen";

const titles = new Map([
  ["recentAdd", "Recently added"],
  ["recentRead", "Recently read"],
  ["favorite", "Favorites"],
  ["trash", "Trash"],
]);

export default function BookListScreen() {
  const { mode } = useLocalSearchParams<{ mode?: string }>();
  return <BareScreen title={titles.get(mode ?? "") ?? "Search library"} />;
}
