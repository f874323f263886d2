/** Systems add the USB numbers of a device to its name, which tell an operator nothing. */
export const cleanDeviceLabel = (label: string, fallback: string): string =>
  label.replace(/\s*\([\da-f]{4}:[\da-f]{4}\)\s*$/i, '').trim() || fallback;
