import { endAudioService } from '../chromium/audioService';
import { descendsFrom } from '../processes/processes';
import { isHeadphones, isMonitor, parseServed, processOf, type Served } from './served';
import { askSoundServer, followSoundServer, oneAtATime } from './soundServer';
import { createStrayFinder } from './strayStreams';

/** A device as a browser lists it: by its label, and its position among devices with the same label. */
export type NamedDevice = { kind: 'audioinput' | 'audiooutput'; label: string; place: number };

/** A device with the place in the computer where it is plugged in, such as "1-2:1.0" for a USB port. */
export type PluggedSoundDevice = Omit<NamedDevice, 'place'> & { port: string };

const KINDS = new Map([
  ['Source', 'audioinput'],
  ['Sink', 'audiooutput'],
] as const);

/** Leaves out monitors, because browsers do not list them. */
const nameDevices = (served: readonly Served[]): (NamedDevice & { device: Served })[] =>
  [...KINDS].flatMap(([listedAs, kind]) => {
    const devices = served.filter((device) => device.kind === listedAs && !isMonitor(device));
    const labels = devices.map(({ field }) => field('Description') ?? '');
    return devices.map((device, index) => {
      const label = labels[index] ?? '';
      return { kind, label, place: labels.slice(0, index).filter((other) => other === label).length, device };
    });
  });

/** Wireless and virtual devices have no port. */
const portOf = ({ property }: Served): string | undefined =>
  /([^/]+)\/sound\/card/.exec(property('sysfs.path') ?? '')?.[1];

const plain = ({ kind, label, place }: NamedDevice): NamedDevice => ({ kind, label, place });

/** Streams are followed from the start, to know on which device they began. */
const NEWS = /'(new|remove)' on (source|sink|source-output|sink-input) #|'change' on server/;
/** Headphones have been plugged into a socket or pulled out, or the volume has changed by one step. */
const SINK_CHANGED = /'change' on sink #/;
const SINK_SETTLES_MS = 500;
const OF_DEVICES = /'(new|remove)' on (source|sink) #|'change' on server/;
const PULLED = /'remove' on (source|sink) #(\d+)/g;
const AUDIO_SERVICE_STARTS_MS = 2000;

type Given = {
  browserProcessId: () => number | undefined;
  /** These devices have been unplugged. Programs that used them are moved to another device without being told. */
  pulled: (devices: NamedDevice[]) => void;
  changed: () => void;
};

/**
 * Follows the computer's sound devices. The browser itself only notices sound cards: it misses wireless headsets,
 * virtual devices and a restarted sound server.
 */
export const watchSoundDevices = ({ browserProcessId, pulled, changed }: Given) => {
  let findStrays = createStrayFinder();
  let known: ReturnType<typeof nameDevices> = [];

  const isOurs = (processId: number) => {
    const browser = browserProcessId();
    return browser !== undefined && descendsFrom(processId, browser);
  };

  const look = oneAtATime(async (): Promise<NamedDevice[] | null> => {
    const [info, listed] = await Promise.all([askSoundServer('info'), askSoundServer('list')]).catch(() => ['', '']);
    if (!listed) return null;
    const told = (what: string) => new RegExp(`^${what}: (.*)$`, 'm').exec(info)?.[1] ?? '';
    const source = told('Default Source');
    const sink = told('Default Sink');
    const served = parseServed(listed);
    const strays = findStrays(served, [source, sink], (stream) => isOurs(processOf(stream, served)));
    await Promise.allSettled(strays.map((stray) => askSoundServer(...stray)));
    known = nameDevices(served);
    return known
      .filter(({ kind, device }) => device.field('Name') === (kind === 'audioinput' ? source : sink))
      .map(plain);
  });

  const headphones = () => known.filter(({ device }) => isHeadphones(device)).map(plain);

  let latest = look();
  const heard = async (news: string, isNewServer = false) => {
    const mayBeNewServer = news === '';
    if (mayBeNewServer) {
      if (isNewServer) endAudioService();
      findStrays = createStrayFinder();
      // Until the browser has started the service again, it may list no devices.
      setTimeout(changed, AUDIO_SERVICE_STARTS_MS).unref();
    }
    const gone = [...news.matchAll(PULLED)].map(([, kind, index]) => `${kind} ${index}`);
    const isGone = ({ device }: { device: Served }) => gone.includes(`${device.kind.toLowerCase()} ${device.index}`);
    if (known.some(isGone)) pulled(known.filter(isGone).map(plain));
    const worn = JSON.stringify(headphones());
    latest = look();
    await latest;
    // Headphones in a socket change only the sound card's output.
    if (mayBeNewServer || OF_DEVICES.test(news) || JSON.stringify(headphones()) !== worn) changed();
  };
  let isSettling = false;
  /** While a volume key is held, each look would be followed by the next one. */
  const heardOfSink = (news: string) => {
    if (isSettling) return;
    isSettling = true;
    setTimeout(() => {
      isSettling = false;
      void heard(news);
    }, SINK_SETTLES_MS).unref();
  };
  followSoundServer({
    news: new RegExp(`${NEWS.source}|${SINK_CHANGED.source}`),
    heard: (news, isNewServer) => (news === '' || NEWS.test(news) ? void heard(news, isNewServer) : heardOfSink(news)),
  });

  return {
    defaults: () => latest,
    /** In the order in which browsers list them. */
    plugged: async (): Promise<PluggedSoundDevice[]> => {
      await latest;
      return known.flatMap(({ kind, label, device }) => {
        const port = portOf(device);
        return port === undefined ? [] : { kind, label, port };
      });
    },
    headphones: async (): Promise<NamedDevice[]> => {
      await latest;
      return headphones();
    },
  };
};
