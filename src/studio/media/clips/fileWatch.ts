const LOOKS_EVERY_MS = 1500;

type Given = {
  /** The files that are in use now. */
  files: () => readonly string[];
  exists: (filePath: string) => Promise<boolean>;
  onFound: (filePath: string, exists: boolean) => void;
};

/** Disks are plugged in and pulled, and files are renamed, while the Studio runs. */
export const watchFiles = ({ files, exists, onFound }: Given) => {
  const known = new Map<string, boolean>();
  let isLooking = false;

  const look = async () => {
    // A disk that wakes up takes seconds.
    if (isLooking) return;
    isLooking = true;
    const used = new Set(files());
    for (const file of known.keys()) if (!used.has(file)) known.delete(file);
    const found = await Promise.all([...used].map(async (file) => [file, await exists(file)] as const));
    isLooking = false;
    for (const [file, isThere] of found) {
      if (known.get(file) === isThere) continue;
      known.set(file, isThere);
      onFound(file, isThere);
    }
  };
  const timer = setInterval(look, LOOKS_EVERY_MS);
  void look();

  return { look, dispose: () => clearInterval(timer) };
};
