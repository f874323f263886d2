const LOOKS_EVERY_MS = 1500;

type Given = {
  /** The files that are in use now. */
  files: () => readonly string[];
  /** Changes whenever the content of the file does. `undefined` if there is no file. */
  versionOf: (filePath: string) => Promise<string | undefined>;
  /** Called at the first look, when the file disappears or comes back, and when it has been rewritten. */
  onFound: (filePath: string, version: string | undefined) => void;
};

/**
 * Notices files that disappear, come back or are rewritten while Studio runs, e.g. when a disk is unplugged or a film
 * is exported again.
 */
export const watchFiles = ({ files, versionOf, onFound }: Given) => {
  const known = new Map<string, string | undefined>();
  /** The new versions seen at the last look. A file has been rewritten completely when two looks find the same one. */
  const unsettled = new Map<string, string | undefined>();
  const asked = new Set<string>();

  const isNews = (file: string, version: string | undefined): boolean => {
    const before = unsettled.get(file);
    unsettled.delete(file);
    if (!known.has(file)) return true;
    if (known.get(file) === version) return false;
    if (version === undefined || version === before) return true;
    unsettled.set(file, version);
    return false;
  };

  const lookAt = async (file: string) => {
    // A disk that wakes up takes seconds, and a network drive may not answer at all: the other files do not wait for it.
    if (asked.has(file)) return;
    asked.add(file);
    const version = await versionOf(file);
    asked.delete(file);
    if (!isNews(file, version)) return;
    known.set(file, version);
    onFound(file, version);
  };
  const look = () => {
    const used = new Set(files());
    for (const file of known.keys()) if (!used.has(file)) known.delete(file);
    for (const file of used) void lookAt(file);
  };
  const timer = setInterval(look, LOOKS_EVERY_MS);
  look();

  return {
    /** Whether the file is still there, with the content that was found last. */
    isUnchanged: async (file: string): Promise<boolean> => {
      const version = await versionOf(file);
      return version !== undefined && version === (known.get(file) ?? version);
    },
    dispose: () => clearInterval(timer),
  };
};
