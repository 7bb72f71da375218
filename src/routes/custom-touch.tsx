import { BareScreen } from "@/components/base/BareScreen";

export default function CustomTouchScreen() {
  return <BareScreen title="Custom touch control" />;
}
