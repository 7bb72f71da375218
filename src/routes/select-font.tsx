import { BareScreen } from "@/components/base/BareScreen";

export default function SelectFontScreen() {
  return <BareScreen title="Add font" />;
}
