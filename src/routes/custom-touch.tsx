import { BareScreen } from "@/components/BareScreen";

export default function CustomTouchScreen() {
  return <BareScreen title="Custom touch control" />;
}
