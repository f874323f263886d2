const KB = 1024;
const MB = 1024 * KB;
const GB = 1024 * MB;

/** The size of a file or a download, such as "12 KB" or "4.1 MB". */
export const sizeText = (bytes: number): string => {
  if (bytes < KB) return `${Math.round(bytes)} B`;
  if (bytes < MB) return `${Math.round(bytes / KB)} KB`;
  return bytes < GB ? `${(bytes / MB).toFixed(1)} MB` : `${(bytes / GB).toFixed(2)} GB`;
};
