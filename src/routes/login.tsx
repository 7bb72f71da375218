/*
 * Shows a bare screen with the title "Login options" and no children.
 */
import { BareScreen } from "@/components/base/BareScreen";

export default function LoginScreen() {
  return <BareScreen title="Login options" />;
}
