/*
 * Hands its props unchanged to React Native's control, which handles the pull.
 */
import { RefreshControl as PhoneControl, type RefreshControlProps } from "react-native";

export const RefreshControl = (props: RefreshControlProps) => <PhoneControl {...props} />;
