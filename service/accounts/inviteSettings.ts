/*
 * Keeps for each account who may invite it by name, and decides whether a given owner may. A
 * change takes the account's stored settings, or the initial ones if there are none, and writes
 * them back with only the changed part replaced. Allowed people and blocks are stored as ids;
 * names are looked up only when they are shown. `check` weighs the mode, the allowed ids and the
 * blocks that still run.
 */
import type { DataFile } from '../data/dataFile';
import { Refusal } from '../http/refusal';
import type { Account, Accounts } from './accounts';

const MODES = ['anyone', 'list', 'nobody'] as const;
/** Somebody who was turned down cannot ask again for this long. */
const KEPT_OUT_MS = 30 * 60 * 1000;

type Settings = {
  mode: (typeof MODES)[number];
  /** Ids of accounts. */
  allow: readonly string[];
  /** When each block ends, by the id of the account. */
  keptOut: Readonly<Record<string, string>>;
  autoJoinOwnVero: boolean;
};
export type StoredInviteSettings = Record<string, Settings>;

const INITIAL: Settings = { mode: 'anyone', allow: [], keptOut: {}, autoJoinOwnVero: false };

type Given = { file: DataFile<StoredInviteSettings>; accounts: Accounts };

/** Who may invite an account by name. A link works for everybody who has it. */
export const createInviteSettings = ({ file, accounts }: Given) => {
  const read = ({ id }: Pick<Account, 'id'>): Settings => file.read()[id] ?? INITIAL;
  const change = (account: Account, changes: Partial<Settings>): void =>
    file.update((content) => ({ ...content, [account.id]: { ...read(account), ...changes } }));
  // A block ends by the clock alone: its entry stays stored, and is ignored here once its time is
  // over. An unreadable time parses to NaN, which is not greater than anything, so it blocks
  // nobody.
  const keptOutBy = ({ keptOut }: Settings): string[] =>
    Object.keys(keptOut).filter((id) => Date.parse(keptOut[id] ?? '') > Date.now());
  const peopleOf = (ids: readonly string[]) =>
    ids.flatMap((id) => {
      // An id without an account is left out of what is shown, but stays in the settings.
      const person = accounts.find(id);
      return person ? [{ id, nickname: person.nickname, name: person.fullName }] : [];
    });

  return {
    shown: (account: Account) => {
      const settings = read(account);
      const { mode, allow, autoJoinOwnVero } = settings;
      return { mode, autoJoinOwnVero, allow: peopleOf(allow), blocked: peopleOf(keptOutBy(settings)) };
    },
    setMode: (account: Account, given: unknown): void => {
      const mode = MODES.find((known) => known === given);
      if (!mode) throw new Refusal(400, 'Choose who can invite you.');
      change(account, { mode });
    },
    setAutoJoin: (account: Account, autoJoinOwnVero: boolean): void => change(account, { autoJoinOwnVero }),
    joinsOwnPhone: (account: Account): boolean => read(account).autoJoinOwnVero,
    allow: (account: Account, name: string): void => {
      const { id } = accounts.findNamed(name);
      if (id === account.id) throw new Refusal(400, 'This is your own account.');
      // The set keeps an id once, even if the same person is allowed twice.
      change(account, { allow: [...new Set([...read(account).allow, id])] });
    },
    disallow: (account: Account, personId: string): void =>
      change(account, { allow: read(account).allow.filter((id) => id !== personId) }),
    keepOut: (account: Account, personId: string): void => {
      const until = new Date(Date.now() + KEPT_OUT_MS).toISOString();
      // A new block replaces the running one: turned down at 12:00 and again at 12:10, somebody is
      // kept out until 12:40.
      change(account, { keptOut: { ...read(account).keptOut, [personId]: until } });
    },
    unblock: (account: Account, personId: string): void => {
      const { [personId]: _over, ...keptOut } = read(account).keptOut;
      change(account, { keptOut });
    },
    /** Every reason gets the same words, so that nobody learns that they are blocked. */
    check: (invitee: Account, owner: Account): void => {
      const settings = read(invitee);
      const { mode, allow } = settings;
      const mayInvite = mode === 'anyone' || (mode === 'list' && allow.includes(owner.id));
      // A block outweighs both mode and list: somebody on the list who was turned down 10 minutes
      // ago is refused for 20 more.
      if (mayInvite && !keptOutBy(settings).includes(owner.id)) return;
      const name = invitee.nickname || invitee.fullName;
      throw new Refusal(403, `${name} does not accept this invitation. Send them a link instead.`, {
        code: 'INVITATION_REFUSED',
      });
    },
  };
};
export type InviteSettings = ReturnType<typeof createInviteSettings>;
