import { spawn, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

const isInstalled = (program: string) => spawnSync(program, ['--version']).status === 0;
const hasPulseAudio = isInstalled('pulseaudio');
/** Debian's desktops have PipeWire instead of PulseAudio. */
export const hasBothServers = hasPulseAudio && isInstalled('pipewire-pulse');
export const isPipeWire = !hasPulseAudio || process.env.VARNELO_SOUND_SERVER === 'PipeWire';

/** Keeps PipeWire away from this computer's sound cards, cameras and headsets, and from the desktop's own services. */
const WITHOUT_HARDWARE = {
  'main.lua.d/80-scenarios.lua': `
    alsa_monitor.enabled = false
    v4l2_monitor.enabled = false
    libcamera_monitor.enabled = false
    default_access.properties["enable-flatpak-portal"] = false
  `,
  'bluetooth.lua.d/80-scenarios.lua': 'bluez_monitor.enabled = false',
};

type Given = {
  /** The runtime folder of the server, as in `env`. */
  folder: string;
  env: Record<string, string>;
  /** Whether it answers, and knows its devices. */
  isReady: () => boolean;
};

/** Starts PulseAudio or PipeWire, which then answers at `pulse/native` in its folder. Returns what kills it. */
export const startSoundDaemons = async ({ folder, env, isReady }: Given): Promise<() => void> => {
  const start = (program: string, ...given: string[]) =>
    spawn('setpriv', ['--pdeathsig', 'KILL', program, ...given], { env, stdio: 'ignore' });
  const startUntil = async (isUp: () => boolean, ...command: Parameters<typeof start>) => {
    const daemon = start(...command);
    while (!isUp()) {
      if (daemon.exitCode !== null) throw new Error(`${command[0]} did not start.`);
      await sleep(20);
    }
    return daemon;
  };

  if (!isPipeWire) {
    const socket = join(folder, 'pulse', 'native');
    const lasting = ['-n', '--daemonize=no', '--use-pid-file=no', '--exit-idle-time=-1'];
    const protocol = `--load=module-native-protocol-unix socket=${socket} auth-anonymous=1`;
    const server = await startUntil(isReady, 'pulseaudio', ...lasting, protocol);
    return () => void server.kill('SIGKILL');
  }

  for (const [file, content] of Object.entries(WITHOUT_HARDWARE)) {
    const path = join(folder, 'wireplumber', file);
    mkdirSync(join(path, '..'), { recursive: true });
    writeFileSync(path, content);
  }
  const core = join(folder, 'pipewire-0');
  // A killed server leaves it behind.
  rmSync(core, { force: true });
  const daemons = [
    await startUntil(() => existsSync(core), 'pipewire'),
    start('wireplumber'),
    await startUntil(isReady, 'pipewire-pulse'),
  ];
  return () => {
    for (const daemon of daemons) daemon.kill('SIGKILL');
  };
};
