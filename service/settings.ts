import { homedir } from 'node:os';
import { join } from 'node:path';
import { type Difference, readDifferences } from './plain/differences';

export type Settings = {
  host: string;
  /** 0 takes any free port. */
  userPort: number;
  mediaPort: number;
  /** For encoders that send their picture to a Studio. */
  rtmpPort: number;
  /** This computer's name or address for encoders on other computers. Without it, only encoders on this one connect. */
  rtmpHost?: string;
  /** Set only in a service that was started for tests. */
  controlPort?: number;
  dataFolder: string;
  /** How it differs from the service that the Studio knows. */
  plain?: readonly Difference[];
};

const portOf = (value: string | undefined, otherwise: number): number => (value ? Number(value) : otherwise);

export const readSettings = (env: NodeJS.ProcessEnv): Settings => ({
  host: env.VARNELO_LOCAL_HOST?.trim() || '127.0.0.1',
  userPort: portOf(env.VARNELO_LOCAL_USER_PORT, 8555),
  mediaPort: portOf(env.VARNELO_LOCAL_MEDIA_PORT, 6970),
  rtmpPort: portOf(env.VARNELO_LOCAL_RTMP_PORT, 1936),
  ...(env.VARNELO_RTMP_HOST?.trim() && { rtmpHost: env.VARNELO_RTMP_HOST.trim() }),
  ...(env.VARNELO_LOCAL_CONTROL_PORT && { controlPort: Number(env.VARNELO_LOCAL_CONTROL_PORT) }),
  dataFolder:
    env.VARNELO_SERVICE_DATA || join(env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'varnelo-service'),
  plain: readDifferences(env.VARNELO_PLAIN_SERVICE),
});
