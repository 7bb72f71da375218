import { BareScreen } from "@/components/BareScreen";

export default function TxtParserScreen() {
  return <BareScreen title="TXT parser management" />;
}
