import { randomBytes } from 'node:crypto';
import { newId } from '../accounts/accounts';
import type { SignedIn, SignIns } from '../accounts/signIns';
import type { DataFile } from '../data/dataFile';
import { createEntrance, type Entrance } from '../media/rtmp';
import type { Plain } from '../plain/differences';

type KeptInput = {
  id: string;
  accountId: string;
  signInId: string;
  /** Admits one encoder. Anybody who has it can send in the operator's name. */
  streamKey: string;
  keyVersion: number;
  viewToken: string;
  /** The Studio runs. Otherwise the key admits nobody. */
  isOpen: boolean;
};
export type EncoderInput = KeptInput & {
  entrance: Entrance;
  /** The broadcast that sends this input to an audience. */
  broadcastId?: string;
};

type Given = Pick<SignIns, 'onEnded'> & { file: DataFile<Record<string, KeptInput>>; plain: Plain };

const newSecret = () => randomBytes(18).toString('base64url');

/**
 * Encoders that send to a Studio instead of an audience. Each sign-in has one input. Its key stays valid from one start
 * of the Studio to the next, because somebody has typed it into an encoder.
 */
export const createEncoderInputs = ({ file, onEnded, plain }: Given) => {
  const running = new Map<string, Pick<EncoderInput, 'entrance' | 'broadcastId'>>();

  const withEntrance = (input: KeptInput): EncoderInput => {
    const { entrance = createEntrance(), ...more } = running.get(input.id) ?? {};
    running.set(input.id, { entrance, ...more });
    return { ...input, entrance, ...more };
  };
  const findKept = (isWanted: (input: KeptInput) => boolean) => Object.values(file.read()).find(isWanted);
  const findOpen = (isWanted: (input: KeptInput) => boolean): EncoderInput | undefined => {
    const found = findKept((input) => input.isOpen && isWanted(input));
    return found && withEntrance(found);
  };
  const store = (input: KeptInput): EncoderInput => {
    file.update((inputs) => ({ ...inputs, [input.id]: input }));
    return withEntrance(input);
  };
  const remove = ({ id }: KeptInput) =>
    file.update((inputs) => Object.fromEntries(Object.entries(inputs).filter(([other]) => other !== id)));
  const cutOff = (id: string) => {
    running.get(id)?.entrance.end();
    running.delete(id);
  };

  onEnded((signInId) => {
    const input = findKept((kept) => kept.signInId === signInId);
    if (!input) return;
    remove(input);
    cutOff(input.id);
  });

  return {
    open: ({ account, signIn }: SignedIn): EncoderInput => {
      const kept = findKept(({ signInId }) => signInId === signIn.id) ?? {
        id: newId(),
        accountId: account.id,
        signInId: signIn.id,
        streamKey: newSecret(),
        keyVersion: 1,
        viewToken: newSecret(),
      };
      return store({ ...kept, isOpen: true });
    },
    find: (id: string): EncoderInput | undefined => findOpen((input) => input.id === id),
    findEntrance: (streamKey: string): Entrance | undefined =>
      findOpen((input) => input.streamKey === streamKey)?.entrance,
    setBroadcast: ({ id, entrance }: EncoderInput, broadcastId: string) => {
      if (running.has(id)) running.set(id, { entrance, broadcastId });
    },
    /** Cuts off an encoder that still uses the old key. The new input is not sent to an audience yet. */
    renewKey: ({ entrance: _entrance, broadcastId: _broadcastId, ...input }: EncoderInput): EncoderInput => {
      cutOff(input.id);
      return store({ ...input, streamKey: newSecret(), keyVersion: input.keyVersion + 1 });
    },
    /** Closes the input until the Studio opens it again. */
    suspend: ({ entrance: _entrance, broadcastId: _broadcastId, ...input }: EncoderInput): void => {
      if (plain.has('fresh')) remove(input);
      else store({ ...input, isOpen: false });
      cutOff(input.id);
    },
    /** Ends the input and its key for good. Returns false if the account has no such input. */
    end: (id: string, accountId: string): boolean => {
      const input = findOpen((open) => open.id === id && open.accountId === accountId);
      if (!input) return false;
      remove(input);
      cutOff(id);
      return true;
    },
  };
};
export type EncoderInputs = ReturnType<typeof createEncoderInputs>;
