/** Hands secure web addresses, and nothing else, to the default browser. */
export const createSafeExternalOpener =
  (open: (address: string) => Promise<void>) =>
  async (address: string): Promise<boolean> => {
    try {
      const parsed = new URL(address);
      if (parsed.protocol !== 'https:') return false;
      await open(parsed.href);
      return true;
    } catch {
      return false;
    }
  };
