/*
 * Opens the folder shared with the plug-ins and builds both the sound and the account side on it.
 * If that fails, the reason is logged and the app goes on: the sound side registers no answers,
 * and no plug-in bridge is created.
 */
import { messageOf } from '../../bridge/reading';
import type { Shared } from '../shared';
import { createPluginBridge } from './pluginBridge';
import { openPluginFolder } from './pluginFolder';
import { registerDawAudio } from './registerDawAudio';

type Given = Parameters<typeof registerDawAudio>[0] & Parameters<typeof createPluginBridge>[0] & Pick<Shared, 'env'>;

/** Connects the plug-ins in DAWs: receives their sound, and shares the account with them. */
export const registerDaws = (given: Omit<Given, 'folder'>) => {
  let folder: string | undefined;
  try {
    folder = openPluginFolder(given.env);
  } catch (error) {
    given.log.warn('daw-audio', `DAWs cannot be heard: ${messageOf(error)}`);
  }
  const { feeding, releases } = registerDawAudio({ ...given, folder });
  const plugins = folder === undefined ? undefined : createPluginBridge({ ...given, folder });
  return {
    feeding,
    // Without a bridge this resolves at once, so signing out works the same.
    beforeLogout: async (token: string) => plugins?.beforeLogout(token),
    releases: { ...releases, ...plugins?.releases },
  };
};
