/** Accepts an address with the code of the invite, or the code alone. */
export const readInviteLink = (link: string, userAddress: string): { address: string; code: string } => {
  const url = URL.canParse(link) ? new URL(link) : undefined;
  const address = url?.protocol.startsWith('http') ? url.origin : userAddress;
  return { address, code: url?.searchParams.get('code') ?? link };
};
