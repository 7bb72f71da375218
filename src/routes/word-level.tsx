import { BareScreen } from "@/components/base/BareScreen";

export default function WordLevelScreen() {
  return <BareScreen title="Set word definition level" />;
}
