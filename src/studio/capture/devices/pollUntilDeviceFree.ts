import type { DeviceKind } from './busyNotice';

export const BUSY_POLL_MS = 2500;
const LONGEST_POLL_MS = 180_000;
/** "Try again" on the notice. */
const RETRY_EVENT = 'varnelo:device-retry';

type Given = {
  page: Pick<Window, 'addEventListener' | 'removeEventListener'>;
  kind: DeviceKind;
  probe: () => Promise<boolean>;
  stillWanted: () => boolean;
  onFree: () => void;
};

/** No system says when another program lets go of a device, so it is asked. Gives the way to stop. */
export const pollUntilDeviceFree = ({ page, kind, probe, stillWanted, onFree }: Given): (() => void) => {
  const deadline = performance.now() + LONGEST_POLL_MS;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isProbing = false;
  let isStopped = false;

  const ask = async () => {
    if (isProbing) return;
    clearTimeout(timer);
    if (!stillWanted()) return stop();
    isProbing = true;
    const isFree = await probe();
    isProbing = false;
    if (isStopped) return;
    if (isFree) {
      stop();
      if (stillWanted()) onFree();
      // Past the deadline only the asking by itself ends: the notice's button must still work.
    } else if (performance.now() < deadline) timer = setTimeout(ask, BUSY_POLL_MS);
  };
  const askNow = (event: Event) => {
    const device = (event as CustomEvent<{ device?: DeviceKind } | null>).detail?.device;
    if (!device || device === kind) void ask();
  };
  const stop = () => {
    isStopped = true;
    clearTimeout(timer);
    page.removeEventListener(RETRY_EVENT, askNow);
  };

  page.addEventListener(RETRY_EVENT, askNow);
  timer = setTimeout(ask, BUSY_POLL_MS);
  return stop;
};
