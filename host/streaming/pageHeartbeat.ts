const SILENT_AFTER_MS = 5000;
const CHECK_EVERY_MS = 2000;
/** A host that was busy has beats waiting, and reads them first. */
const READ_WITHIN_MS = 250;

type Given = {
  /** Whether anything runs that lives on what the page gives. */
  isNeeded: () => boolean;
  onLost: () => void;
  now?: () => number;
};

/** Notices a page that hangs: its process is there, and nothing comes any more. */
export const watchPageHeartbeat = ({ isNeeded, onLost, now = () => performance.now() }: Given) => {
  /** Nothing while nobody needs the page. */
  let heardAt: number | undefined;
  const isSilent = () => isNeeded() && heardAt !== undefined && now() - heardAt > SILENT_AFTER_MS;

  setInterval(() => {
    if (!isNeeded()) heardAt = undefined;
    else heardAt ??= now();
    if (!isSilent()) return;
    setTimeout(() => {
      if (!isSilent()) return;
      heardAt = undefined;
      onLost();
    }, READ_WITHIN_MS).unref();
  }, CHECK_EVERY_MS).unref();

  return {
    beat: () => {
      heardAt = now();
    },
  };
};
