import { BareScreen } from "@/components/base/BareScreen";

export default function CustomBGScreen() {
  return <BareScreen title="Custom reading background" />;
}
