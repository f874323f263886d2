import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

const areInstalled = (...programs: string[]) =>
  programs.every((program) => spawnSync(program, ['--version']).status === 0);
const hasPulseAudio = areInstalled('pulseaudio');
/** Debian's desktops have PipeWire instead of PulseAudio. */
export const hasBothServers = hasPulseAudio && areInstalled('pipewire', 'wireplumber', 'pipewire-pulse');
export const isPipeWire = !hasPulseAudio || process.env.VARNELO_SOUND_SERVER === 'PipeWire';

/**
 * Keeps PipeWire away from this computer's sound cards, cameras and headsets, and from the desktop's own services. The
 * last file is for newer versions.
 */
const WITHOUT_HARDWARE = {
  'main.lua.d/80-scenarios.lua': `
    alsa_monitor.enabled = false
    v4l2_monitor.enabled = false
    libcamera_monitor.enabled = false
    default_access.properties["enable-flatpak-portal"] = false
  `,
  'bluetooth.lua.d/80-scenarios.lua': 'bluez_monitor.enabled = false',
  'wireplumber.conf.d/80-scenarios.conf': `
    wireplumber.profiles = { main = { hardware.audio = disabled, hardware.bluetooth = disabled } }
  `,
};

type Given = {
  /** The runtime folder of the server, as in `env`. */
  folder: string;
  env: Record<string, string>;
  /** Whether it answers, and knows its devices. */
  isReady: () => boolean;
};

/** Starts PulseAudio or PipeWire, which then answers at `pulse/native` in its folder. */
export const startSoundDaemons = async ({ folder, env, isReady }: Given) => {
  const daemons: ChildProcess[] = [];
  const start = (program: string, ...given: string[]) => {
    const daemon = spawn('setpriv', ['--pdeathsig', 'KILL', program, ...given], { env, stdio: 'ignore' });
    daemons.push(daemon);
    return daemon;
  };
  const until = async (isDone: () => boolean) => {
    while (!isDone()) {
      const ended = daemons.find(({ exitCode }) => exitCode !== null);
      if (ended) throw new Error(`A part of the sound server has ended: ${ended.spawnargs.join(' ')}`);
      await sleep(20);
    }
  };

  if (isPipeWire) {
    for (const [file, content] of Object.entries(WITHOUT_HARDWARE)) {
      const path = join(folder, 'wireplumber', file);
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(path, content);
    }
    start('pipewire');
    await until(() => existsSync(join(folder, 'pipewire-0')));
    start('wireplumber');
  }
  const protocol = `module-native-protocol-unix socket=${join(folder, 'pulse', 'native')} auth-anonymous=1`;
  const lasting = ['-n', '--daemonize=no', '--use-pid-file=no', '--exit-idle-time=-1'];
  /** What programs are connected to. */
  const startServer = () =>
    isPipeWire ? start('pipewire-pulse') : start('pulseaudio', ...lasting, `--load=${protocol}`);
  let server = startServer();
  await until(isReady);
  return {
    crash: () => void server.kill('SIGKILL'),
    startAgain: async () => {
      server = startServer();
      await until(isReady);
    },
  };
};
