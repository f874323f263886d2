/** Opens https addresses, and the consent pages of a local run, in the default browser. Everything else is refused. */
export const createSafeExternalOpener =
  (open: (address: string) => Promise<void>, localConsentUrl = '') =>
  async (address: string): Promise<boolean> => {
    try {
      const parsed = new URL(address);
      const isLocalConsent = localConsentUrl !== '' && parsed.href.startsWith(localConsentUrl);
      if (parsed.protocol !== 'https:' && !isLocalConsent) return false;
      await open(parsed.href);
      return true;
    } catch {
      return false;
    }
  };
