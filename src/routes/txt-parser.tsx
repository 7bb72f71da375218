import { BareScreen } from "@/components/base/BareScreen";

export default function TxtParserScreen() {
  return <BareScreen title="TXT parser management" />;
}
