import { randomBytes } from 'node:crypto';
import { newId } from '../accounts/accounts';
import type { SignedIn, SignIns } from '../accounts/signIns';
import { createEntrance, type Entrance } from '../media/rtmp';

export type EncoderInput = {
  id: string;
  accountId: string;
  signInId: string;
  /** Admits one encoder. Anybody who has it can send in the operator's name. */
  streamKey: string;
  keyVersion: number;
  viewToken: string;
  /** The broadcast that sends this input to an audience. */
  broadcastId?: string;
  entrance: Entrance;
};

const newSecret = () => randomBytes(18).toString('base64url');

/** Encoders that send to a Studio instead of an audience. Each Studio has one input while it runs. */
export const createEncoderInputs = ({ onEnded }: Pick<SignIns, 'onEnded'>) => {
  const inputs = new Map<string, EncoderInput>();

  const end = (id: string, accountId: string): boolean => {
    const input = inputs.get(id);
    if (input?.accountId !== accountId) return false;
    inputs.delete(id);
    input.entrance.end();
    return true;
  };
  const endOf = (signInId: string) => {
    for (const input of [...inputs.values()]) if (input.signInId === signInId) end(input.id, input.accountId);
  };
  onEnded(endOf);

  return {
    open: ({ account, signIn }: SignedIn): EncoderInput => {
      // Ends an input whose answer was lost, or that a killed Studio left behind.
      endOf(signIn.id);
      const input = {
        id: newId(),
        accountId: account.id,
        signInId: signIn.id,
        streamKey: newSecret(),
        keyVersion: 1,
        viewToken: newSecret(),
        entrance: createEntrance(),
      };
      inputs.set(input.id, input);
      return input;
    },
    find: (id: string): EncoderInput | undefined => inputs.get(id),
    findEntrance: (streamKey: string): Entrance | undefined =>
      [...inputs.values()].find((input) => input.streamKey === streamKey)?.entrance,
    setBroadcast: ({ id }: EncoderInput, broadcastId: string) => {
      const input = inputs.get(id);
      if (input) inputs.set(id, { ...input, broadcastId });
    },
    /** Cuts off an encoder that still uses the old key. */
    renewKey: (input: EncoderInput): EncoderInput => {
      input.entrance.end();
      // The new input is not sent to an audience yet.
      const { broadcastId: _former, ...kept } = input;
      const renewed = {
        ...kept,
        streamKey: newSecret(),
        keyVersion: input.keyVersion + 1,
        entrance: createEntrance(),
      };
      inputs.set(input.id, renewed);
      return renewed;
    },
    /** Returns false if the account has no such input. */
    end,
  };
};
export type EncoderInputs = ReturnType<typeof createEncoderInputs>;
