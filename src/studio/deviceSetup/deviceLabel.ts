/** Removes the USB ids that some systems add to the name of a device. */
export const cleanDeviceLabel = (label: string, fallback: string): string =>
  label.replace(/\s*\([\da-f]{4}:[\da-f]{4}\)\s*$/i, '').trim() || fallback;
