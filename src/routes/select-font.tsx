import { BareScreen } from "@/components/BareScreen";

export default function SelectFontScreen() {
  return <BareScreen title="Add font" />;
}
