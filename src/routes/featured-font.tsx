import { BareScreen } from "@/components/base/BareScreen";

export default function FeaturedFontScreen() {
  return <BareScreen title="Featured fonts" />;
}
