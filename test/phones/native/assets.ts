/** Fake of expo-asset's native module: bundled files are on the disk already. */
export const downloadAsync = async (address: string): Promise<string> => address;
