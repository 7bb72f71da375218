// The translation and speech services that the user has added, without their API keys.

import { create } from "zustand";
import type { PluginRecord } from "@/kit/records/records";
import { readPlugins } from "@/services/records/pluginRecords";

interface PluginState {
  plugins: readonly PluginRecord[];
  translationPlugins: readonly PluginRecord[];
  ttsPlugins: readonly PluginRecord[];
  /** Reloads the table. The store changes only if the records have. */
  fetchPlugins: () => Promise<PluginRecord[]>;
}

export const usePluginStore = create<PluginState>()((set, get) => ({
  plugins: [],
  translationPlugins: [],
  ttsPlugins: [],
  async fetchPlugins() {
    const plugins = await readPlugins();
    const ofType = (wanted: string) => plugins.filter(({ type }) => type === wanted);
    if (JSON.stringify(plugins) !== JSON.stringify(get().plugins)) {
      set({ plugins, translationPlugins: ofType("translation"), ttsPlugins: ofType("voice") });
    }
    return plugins;
  },
}));
