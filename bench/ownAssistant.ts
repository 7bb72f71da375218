// Sets up an assistant with a model of the user's own, which needs no account, and puts it into the selection menu.

import { startHostChannel } from "@/device/host/hostChannel";
import { ConfigService } from "@/kit/settings/configService";

startHostChannel();

export const steps = [
  () => {
    const config = { endpoint: "", modelName: "Mine", modelId: "small" };
    ConfigService.setObjectConfig("1", { key: "1", displayName: "Mine", config }, "aiModelConfig");
    ConfigService.setReaderConfig("aiAssistanceModel", "1");
    ConfigService.setReaderConfig("isEnableAIAssistance", "yes");
    ConfigService.setReaderConfig("defaultAIAssistance", "custom-ai-assistance-plugin");
    ConfigService.setAllListConfig(["read-from-here", "share", "copy"], "hiddenMenuList");
  },
];
