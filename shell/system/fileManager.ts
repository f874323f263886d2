import { once } from 'node:events';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import { findProgram, startChild } from '../processes/children';
import { openInDefaultBrowser } from './links';

const FILE_MANAGER = 'org.freedesktop.FileManager1';
/** The file manager may have to start first. */
const ANSWER_WITHIN_MS = 5000;

const selectInFileManager = async (file: string): Promise<boolean> => {
  const send = findProgram('dbus-send');
  if (!send) return false;
  // A comma would start the next item of the list.
  const address = pathToFileURL(file).href.replaceAll(',', '%2C');
  const call = [
    ...['--session', '--print-reply', `--reply-timeout=${ANSWER_WITHIN_MS}`, `--dest=${FILE_MANAGER}`],
    ...['/org/freedesktop/FileManager1', `${FILE_MANAGER}.ShowItems`, `array:string:${address}`, 'string:'],
  ];
  const [code] = await once(startChild(send, call, { stdio: 'ignore' }), 'exit');
  return code === 0;
};

/** Selects a file in the desktop's file manager. If that is not possible, its folder is opened. */
export const showItemInFolder = async (file: string): Promise<void> => {
  if (!(await selectInFileManager(file))) await openInDefaultBrowser(pathToFileURL(dirname(file)).href);
};
