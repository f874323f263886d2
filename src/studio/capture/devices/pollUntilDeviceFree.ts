import type { DeviceKind } from './busyNotice';

export const BUSY_POLL_MS = 2500;
const LONGEST_POLL_MS = 180_000;
/** Sent by "Try again" on the notice. */
const RETRY_EVENT = 'varnelo:device-retry';

type Given = {
  page: Pick<Window, 'addEventListener' | 'removeEventListener'>;
  kind: DeviceKind;
  probe: () => Promise<boolean>;
  stillWanted: () => boolean;
  onFree: () => void;
};

/** Tries at intervals whether the device is free, since no system reports it. Returns a function that stops this. */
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
      // After the deadline it no longer tries by itself, but the notice's button still works.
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
