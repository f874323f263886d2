const SILENT_AFTER_MS = 5000;
const CHECK_EVERY_MS = 2000;
/** After a busy phase, the host must first read the heartbeats that are waiting. */
const READ_WITHIN_MS = 250;

type Given = {
  /** True while a stream depends on data from the page. */
  isNeeded: () => boolean;
  onLost: () => void;
  now?: () => number;
};

/** Notices a page that hangs: its process exists, but sends nothing. */
export const watchPageHeartbeat = ({ isNeeded, onLost, now = () => performance.now() }: Given) => {
  /** `undefined` while the page is not needed. */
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
