import { BareScreen } from "@/components/BareScreen";

export default function FeaturedFontScreen() {
  return <BareScreen title="Featured fonts" />;
}
