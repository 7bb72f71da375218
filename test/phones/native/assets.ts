/** The native half of expo-asset: what was shipped lies on the disk already. */
export const downloadAsync = async (address: string): Promise<string> => address;
