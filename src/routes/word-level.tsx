import { BareScreen } from "@/components/BareScreen";

export default function WordLevelScreen() {
  return <BareScreen title="Set word definition level" />;
}
