/*
 * Asks the X server which application windows exist, and for each its title, process and whether
 * it is hidden. The root window's stacking list gives the ids, and `describe` then queries them
 * all at once. It answers with a list of one or none, so flattening the results drops the windows
 * that do not qualify.
 */
import { answerOf, type XConnection } from '../x11/connection';

type ListedWindow = { window: number; title: string; processId: number | undefined; isHidden: boolean };

const VIEWABLE = 2;

const SHARED_TYPES = ['_NET_WM_WINDOW_TYPE_NORMAL', '_NET_WM_WINDOW_TYPE_DIALOG'];

/**
 * Leftover bytes are ignored: 10 bytes give two numbers, and an empty property gives none.
 */
const wordsOf = (data: Buffer): number[] =>
  Array.from({ length: Math.floor(data.length / 4) }, (_word, index) => data.readUInt32LE(index * 4));

/** The windows of applications, frontmost first, without panels, menus and the desktop's background. */
export const listWindows = async ({ client, root, atom, property }: XConnection): Promise<ListedWindow[]> => {
  const sharedTypes = await Promise.all(SHARED_TYPES.map(atom));

  const describe = async (window: number): Promise<ListedWindow[]> => {
    const [types, title, oldTitle, owner, { mapState }] = await Promise.all([
      property(window, '_NET_WM_WINDOW_TYPE'),
      property(window, '_NET_WM_NAME'),
      property(window, 'WM_NAME'),
      property(window, '_NET_WM_PID'),
      answerOf<{ mapState: number }>((answer) => client.GetWindowAttributes(window, answer)),
    ]);
    // A window that states no type counts as an application's.
    const isShared = types.data.length === 0 || wordsOf(types.data).some((type) => sharedTypes.includes(type));
    const name = (title.data.toString('utf8') || oldTitle.data.toString('latin1')).trim();
    if (!isShared || !name) return [];
    return [{ window, title: name, processId: wordsOf(owner.data)[0], isHidden: mapState !== VIEWABLE }];
  };

  // The property lists the bottom window first.
  const stacked = wordsOf((await property(root, '_NET_CLIENT_LIST_STACKING')).data).reverse();
  // A window may close while it is being queried.
  return (await Promise.all(stacked.map((window) => describe(window).catch(() => [])))).flat();
};
