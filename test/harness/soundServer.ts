import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { cleanEnvironment } from './cleanEnvironment';
import { isPipeWire, startSoundDaemons } from './soundDaemons';

/** Keeps tests away from the sound server of the person who runs them. */
export const NO_SOUND_SERVER = 'unix:/nonexistent';
/** The output that every sound server starts with, and its default. */
export const SPEAKERS = 'Speakers';
export const RECORDED_RATE = 48_000;

export type Pluggable = { unplug: () => void; plugIn: () => void };
export type Player = { stop: () => void };

export type SoundServer = {
  address: string;
  /**
   * A microphone that hears one tone at half of full scale. With `near`, it hears these outputs instead, and what is
   * played on its own output, "… room". The first microphone is the default.
   */
  addMicrophone: (name: string, options?: { hertz?: number; near?: readonly string[] }) => Pluggable;
  addOutput: (name: string, options?: { isHeadphones?: boolean }) => Pluggable;
  /** Another program plays a tone at a quarter of full scale, or a file. */
  play: (options: { hertz?: number; file?: string; output?: string }) => Player;
  /** Records the sound of an output from now on, without the right side. */
  record: (output: string, seconds: number) => Promise<Float32Array>;
  pactl: (...given: string[]) => string;
  /** Removes everything but the `SPEAKERS`. */
  unplugAll: () => void;
  /** Kills the server, which ends every stream. */
  crash: () => void;
  /** Starts the server again, with every device that is plugged in. */
  startAgain: () => Promise<void>;
};

const nameOf = (label: string) => label.replace(/\W/g, '_');
const describe = (label: string, more = '') => `"device.description='${label}'${more}"`;

/** A sound server without hardware. It and its players use the computer's home folder, and end with the computer. */
export const startSoundServer = async (home: string, { rate = 48_000 } = {}): Promise<SoundServer> => {
  const folder = join(home, 'sound');
  for (const path of [folder, join(folder, 'pulse')]) mkdirSync(path, { mode: 0o700 });
  const address = `unix:${join(folder, 'pulse', 'native')}`;
  const env = {
    ...cleanEnvironment,
    HOME: home,
    XDG_RUNTIME_DIR: folder,
    XDG_CONFIG_HOME: folder,
    DBUS_SESSION_BUS_ADDRESS: NO_SOUND_SERVER.replace(':', ':path='),
    PULSE_SERVER: address,
  };
  const companion = (program: string, ...given: string[]): ChildProcess =>
    spawn('setpriv', ['--pdeathsig', 'KILL', program, ...given], { env, stdio: 'ignore' });
  const pactl = (...given: string[]) => execFileSync('pactl', given, { env, encoding: 'utf8', stdio: 'pipe' });
  const isReady = () => {
    try {
      // PipeWire answers before it knows any device.
      return !pactl('info').includes('@DEFAULT_SINK@');
    } catch {
      return false;
    }
  };
  const { crash, startAgain } = await startSoundDaemons({ folder, env, isReady });

  /** The server's number for each plugged device, by the arguments that plugged it in. */
  const plugged = new Map<string[], string>();
  const pluggable = (...module: string[]): Pluggable => {
    const plugIn = () => void plugged.set(module, pactl('load-module', ...module).trim());
    const unplug = () => {
      pactl('unload-module', plugged.get(module) ?? '');
      plugged.delete(module);
    };
    plugIn();
    return { plugIn, unplug };
  };
  const defaults = new Map<string, string>();
  const setDefault = (kind: 'sink' | 'source', name: string) => {
    defaults.set(kind, name);
    pactl(`set-default-${kind}`, name);
  };
  // An output that may rewind plays two seconds ahead, and its monitor repeats itself.
  const addOutput: SoundServer['addOutput'] = (name, { isHeadphones = false } = {}) =>
    pluggable(
      'module-null-sink',
      `sink_name=${nameOf(name)}`,
      `sink_properties=${describe(name, isHeadphones ? ' device.form_factor=headphone' : '')}`,
      ...['format=float32le', `rate=${rate}`, 'norewinds=1'],
    );
  addOutput(SPEAKERS);
  setDefault('sink', SPEAKERS);
  const modules = () =>
    pactl('list', 'short', 'modules')
      .trim()
      .split('\n')
      .map((line) => line.split('\t')[0] ?? '');
  const lasting = modules();

  const playCommand = (hertz: number, output: string, volume: number) =>
    `sox -n -r 48000 -c 2 -b 16 -t raw - synth sine ${hertz} vol ${volume} | pacat -d ${nameOf(output)} --rate=48000 --latency-msec=300`;

  /**
   * PipeWire has no tone source of its own. The program that plays in its place claims to be the server, and ends with
   * its output.
   */
  const tones: string[] = [];
  const startTone = (command: string) => {
    const properties = 'application.process.id=0 node.dont-reconnect=true';
    spawn('sh', ['-c', command], { env: { ...env, PULSE_PROP_OVERRIDE: properties }, stdio: 'ignore' });
  };
  const addTone = (output: string, hertz: number) => {
    if (!isPipeWire) return void pluggable('module-sine', `sink=${nameOf(output)}`, `frequency=${hertz}`);
    const command = playCommand(hertz, output, 0.5);
    tones.push(command);
    startTone(command);
  };

  let hasMicrophone = false;
  let recordings = 0;
  return {
    address,
    pactl,
    addOutput,
    unplugAll: () => {
      for (const module of modules()
        .filter((number) => !lasting.includes(number))
        .reverse())
        pactl('unload-module', module);
      for (const module of [...plugged.keys()].slice(1)) plugged.delete(module);
      tones.length = 0;
      setDefault('sink', SPEAKERS);
      hasMicrophone = false;
    },
    crash,
    startAgain: async () => {
      await startAgain();
      for (const module of plugged.keys()) plugged.set(module, pactl('load-module', ...module).trim());
      for (const [kind, name] of defaults) pactl(`set-default-${kind}`, name);
      for (const tone of tones) startTone(tone);
    },
    addMicrophone: (name, { hertz = 440, near = [] } = {}) => {
      // The server's own tone source delivers in bursts of seconds. Played into this virtual output, it is as steady as
      // a device.
      const room = `${name} room`;
      addOutput(room);
      if (near.length === 0) addTone(room, hertz);
      const path = [`sink=${nameOf(room)}`, 'latency_msec=40', 'source_dont_move=1', 'sink_dont_move=1'];
      for (const output of near) pluggable('module-loopback', `source=${nameOf(output)}.monitor`, ...path);
      const source = [`source_name=${nameOf(name)}`, `source_properties=${describe(name)}`];
      const microphone = pluggable('module-remap-source', ...source, `master=${nameOf(room)}.monitor`);
      if (!hasMicrophone) setDefault('source', nameOf(name));
      hasMicrophone = true;
      return microphone;
    },
    play: ({ hertz = 440, file, output = SPEAKERS }) => {
      const command = file
        ? `paplay -d ${nameOf(output)} --latency-msec=300 ${file}`
        : playCommand(hertz, output, 0.25);
      const { pid = 0 } = spawn('sh', ['-c', command], { env, stdio: 'ignore', detached: true });
      return { stop: () => process.kill(-pid) };
    },
    record: async (output, seconds) => {
      const file = join(folder, `recording-${++recordings}`);
      // PipeWire makes the one channel of two 3 dB louder.
      const format = `--format=float32le --channels=2 --rate=${RECORDED_RATE} --latency-msec=20`;
      const bytes = Math.round(seconds * RECORDED_RATE) * 8;
      const recorder = companion(
        'sh',
        '-c',
        `parec -d ${nameOf(output)}.monitor ${format} | head -c ${bytes} > ${file}`,
      );
      await once(recorder, 'exit');
      return new Float32Array(new Uint8Array(readFileSync(file)).buffer).filter((_, at) => at % 2 === 0);
    },
  };
};
