// Expo's own settings. Only phones run animations on a thread of their own, which needs their code as text a second time.

module.exports = (api) => {
  const isForBrowser = api.caller((caller) => caller?.platform === "web");
  const animations = ["react-native-worklets/plugin", { omitNativeOnlyData: true }];
  return {
    presets: [["babel-preset-expo", { web: { reanimated: false } }]],
    plugins: isForBrowser ? [animations] : [],
  };
};
