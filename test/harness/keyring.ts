import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { cleanEnvironment } from './cleanEnvironment';

export type Keyring = {
  /** The address at which the programs of this computer find it. */
  address: string;
  /** Locks it. Nobody answers the dialog that would unlock it. */
  lock: () => void;
  end: () => void;
};

/** Keeps tests away from the keyring of the person who runs them. */
export const NO_KEYRING = 'unix:path=/nonexistent';

const UNANSWERED_DIALOG = '[D-BUS Service]\nName=org.gnome.keyring.SystemPrompter\nExec=/bin/sleep 300\n';

/**
 * A bus that starts only the services in one folder. The desktop's own services would outlive the test, and mount
 * folders in the home folder that is deleted afterwards.
 */
const busConfiguration = (runtime: string, services: string) => `<busconfig>
  <type>session</type>
  <listen>unix:dir=${runtime}</listen>
  <auth>EXTERNAL</auth>
  <servicedir>${services}</servicedir>
  <policy context="default"><allow send_destination="*"/><allow receive_sender="*"/><allow own="*"/></policy>
</busconfig>
`;

/** The unlocked keyring of a person who has just signed in to this computer. Its content stays in the home folder. */
export const startKeyring = async (home: string): Promise<Keyring> => {
  const runtime = join(home, 'runtime');
  const services = join(runtime, 'services');
  const configuration = join(runtime, 'bus.conf');
  mkdirSync(services, { recursive: true, mode: 0o700 });
  writeFileSync(join(services, 'org.gnome.keyring.SystemPrompter.service'), UNANSWERED_DIALOG);
  writeFileSync(configuration, busConfiguration(runtime, services));

  const env: NodeJS.ProcessEnv = { ...cleanEnvironment, HOME: home, XDG_RUNTIME_DIR: runtime };
  const companion = (program: string, ...given: string[]) => {
    const child = spawn('setpriv', ['--pdeathsig', 'KILL', program, ...given], {
      env,
      stdio: ['pipe', 'pipe', 'ignore'],
    });
    const ended = once(child, 'exit').then(([code]): never => {
      throw new Error(`${program} ended with ${code}. Is it installed?`);
    });
    // Matters only until the program has started. Later, it ends with the test.
    ended.catch(() => {});
    return { child, ended };
  };

  const { child: bus, ended: busEnded } = companion(
    'dbus-daemon',
    `--config-file=${configuration}`,
    '--nofork',
    '--print-address',
  );
  const [printed] = (await Promise.race([once(bus.stdout, 'data'), busEnded])) as [Buffer];
  const address = printed.toString().trim();
  env.DBUS_SESSION_BUS_ADDRESS = address;
  const tell = (name: string, path: string, method: string, argument: string) =>
    execFileSync('dbus-send', ['--session', '--print-reply', `--dest=${name}`, path, method, argument], {
      env,
      stdio: 'ignore',
    });
  const isThere = () => {
    try {
      const method = 'org.freedesktop.DBus.GetNameOwner';
      tell('org.freedesktop.DBus', '/org/freedesktop/DBus', method, 'string:org.freedesktop.secrets');
      return true;
    } catch {
      return false;
    }
  };

  const { child: keyring, ended } = companion(
    'gnome-keyring-daemon',
    '--unlock',
    '--components=secrets',
    '--foreground',
  );
  // An empty password is refused.
  keyring.stdin.end('the password of this computer');
  while (!isThere()) await Promise.race([sleep(20), ended]);
  return {
    address,
    lock: () => {
      const collection = 'array:objpath:/org/freedesktop/secrets/collection/login';
      tell('org.freedesktop.secrets', '/org/freedesktop/secrets', 'org.freedesktop.Secret.Service.Lock', collection);
    },
    end: () => {
      keyring.kill();
      bus.kill();
    },
  };
};
