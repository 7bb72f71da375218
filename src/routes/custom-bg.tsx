import { BareScreen } from "@/components/BareScreen";

export default function CustomBGScreen() {
  return <BareScreen title="Custom reading background" />;
}
