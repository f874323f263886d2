import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

export type Keyring = {
  /** Where the programs of this computer find it. */
  address: string;
  end: () => void;
};

/** No computer of a test may reach the keyring of whoever runs it. */
export const NO_KEYRING = 'unix:path=/nonexistent';

const isThere = (env: NodeJS.ProcessEnv): boolean => {
  const question = ['--session', '--print-reply', '--dest=org.freedesktop.DBus', '/org/freedesktop/DBus'];
  try {
    execFileSync('dbus-send', [...question, 'org.freedesktop.DBus.GetNameOwner', 'string:org.freedesktop.secrets'], {
      env,
      stdio: 'ignore',
    });
    return true;
  } catch {
    return false;
  }
};

/** The unlocked keyring of a person who has just signed in to this computer. What it holds stays in the home folder. */
export const startKeyring = async (home: string): Promise<Keyring> => {
  const runtime = join(home, 'runtime');
  mkdirSync(runtime, { recursive: true, mode: 0o700 });
  const { XDG_DATA_HOME: _data, DISPLAY: _display, ...inherited } = process.env;
  const env: NodeJS.ProcessEnv = { ...inherited, HOME: home, XDG_RUNTIME_DIR: runtime };
  const companion = (program: string, ...given: string[]) =>
    spawn('setpriv', ['--pdeathsig', 'KILL', program, ...given], { env, stdio: ['pipe', 'pipe', 'ignore'] });

  const bus = companion('dbus-daemon', '--session', '--nofork', '--print-address');
  const [printed] = (await once(bus.stdout, 'data')) as [Buffer];
  const address = printed.toString().trim();
  env.DBUS_SESSION_BUS_ADDRESS = address;

  const keyring = companion('gnome-keyring-daemon', '--unlock', '--components=secrets', '--foreground');
  // An empty password is refused.
  keyring.stdin.end('the password of this computer');
  while (!isThere(env)) await sleep(20);
  return {
    address,
    end: () => {
      keyring.kill();
      bus.kill();
    },
  };
};
