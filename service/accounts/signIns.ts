import { createHmac, timingSafeEqual } from 'node:crypto';
import { asFields, asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Call } from '../http/routes';
import { type Account, type Accounts, newId, type SignIn } from './accounts';

/** Longer than any show: the Studio needs its token to end a broadcast, and the token is not renewed meanwhile. */
const ACCESS_TOKEN_SECONDS = 24 * 60 * 60;
const TEMPORARY_TOKEN_SECONDS = 30 * 60;
const UNUSED_SIGN_IN_MS = 90 * 24 * 60 * 60 * 1000;

/** After a lost connection, a Studio tries for ten minutes to bring its show back. */
const SHOW_MAY_RETURN_MS = 11 * 60 * 1000;
const LONGEST_SHOW_MS = 24 * 60 * 60 * 1000;

export type Tokens = { accessToken: string; refreshToken: string };
export type SignedIn = { account: Account; signIn: SignIn };

const isSame = (one: string, other: string): boolean => {
  const left = Buffer.from(one);
  const right = Buffer.from(other);
  return left.length === right.length && timingSafeEqual(left, right);
};

const encode = (value: unknown): string => Buffer.from(JSON.stringify(value)).toString('base64url');

/** The account as the Studio reads it from its token. */
export const userClaim = (account: Account) => ({
  _id: account.id,
  email: account.email,
  fullName: account.fullName,
  nickname: account.nickname,
  birthday: account.birthday,
  category: account.category,
  phoneNumber: account.phoneNumber,
  location: account.location,
  authMethod: account.authMethod,
  isConfirmed: account.isConfirmed,
  isDeleted: false,
  phoneNumberToChange: account.phoneNumberToChange,
  verificationChannel: account.verificationChannel,
  watermarkURL: account.watermarkURL,
  hasPassword: account.passwordHash !== '',
  subscription: { streamingSettings: { displayLogo: account.displayLogo } },
});

/** Keeps the sign-ins: access tokens, and refresh tokens that are replaced on every use. */
export const createSignIns = ({ file, find }: Accounts) => {
  const onEnded = new Set<(signInId: string) => void>();

  // Writes the signing key to the disk, in case it has just been created.
  file.update((content) => content);

  const sign = (text: string): string => createHmac('sha256', file.read().signingKey).update(text).digest('base64url');

  const writeToken = (claims: object, seconds: number): string => {
    const now = Math.floor(Date.now() / 1000);
    const content = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode({ ...claims, iat: now, exp: now + seconds })}`;
    return `${content}.${sign(content)}`;
  };
  /** The claims of a token that this service has signed and that has not expired. */
  const readToken = (token: string) => {
    const [head = '', payload = '', signature = ''] = token.split('.');
    if (!isSame(signature, sign(`${head}.${payload}`))) return undefined;
    const claims = asFields(JSON.parse(Buffer.from(payload, 'base64url').toString('utf8')));
    return Number(claims.exp) * 1000 > Date.now() ? claims : undefined;
  };

  const accessToken = ({ account, signIn }: SignedIn): string =>
    writeToken({ signIn: signIn.id, user: userClaim(account) }, ACCESS_TOKEN_SECONDS);
  /** The same sign-in and generation give the same token, so a lost answer can be repeated. */
  const refreshToken = ({ id, generation }: SignIn): string => {
    const content = `${id}.${generation}`;
    return `${content}.${sign(`refresh ${content}`)}`;
  };
  const tokens = (signedIn: SignedIn): Tokens => ({
    accessToken: accessToken(signedIn),
    refreshToken: refreshToken(signedIn.signIn),
  });

  const store = (signIn: SignIn): SignIn => {
    file.update((content) => {
      const used = Object.values(content.signIns).filter(({ renewedAt }) => Date.now() - renewedAt < UNUSED_SIGN_IN_MS);
      const kept = Object.fromEntries(used.map((other) => [other.id, other]));
      return { ...content, signIns: { ...kept, [signIn.id]: signIn } };
    });
    return signIn;
  };
  /**
   * On a disk that takes nothing, the sign-in stays as it was, and so does its refresh token. Otherwise a full disk
   * would keep the operator off the air.
   */
  const storeIfPossible = (signIn: SignIn, before: SignIn): SignIn => {
    try {
      return store(signIn);
    } catch (error) {
      console.error('A renewed sign-in could not be stored:', error);
      return before;
    }
  };
  /** Ends them with one write, because each write waits for the disk. */
  const end = (...ids: string[]): void => {
    file.update((content) => {
      if (!ids.some((id) => Object.hasOwn(content.signIns, id))) return content;
      const kept = Object.entries(content.signIns).filter(([id]) => !ids.includes(id));
      return { ...content, signIns: Object.fromEntries(kept) };
    });
    for (const id of ids) for (const listener of onEnded) listener(id);
  };
  const ofAccount = (accountId: string): SignIn[] =>
    Object.values(file.read().signIns).filter((signIn) => signIn.accountId === accountId);

  /** Says whether a running show depends on the sign-in. */
  let isInShow: (signIn: SignIn) => boolean = () => false;
  const seenInShowAt = new Map<string, number>();
  const startedAt = performance.now();
  const endAfterShows = (): void => {
    for (const signIn of Object.values(file.read().signIns)) {
      if (!signIn.endsWithShow) continue;
      if (isInShow(signIn)) seenInShowAt.set(signIn.id, performance.now());
      const mayReturn = performance.now() - (seenInShowAt.get(signIn.id) ?? startedAt) < SHOW_MAY_RETURN_MS;
      if (mayReturn && Date.now() - signIn.endsWithShow < LONGEST_SHOW_MS) continue;
      seenInShowAt.delete(signIn.id);
      end(signIn.id);
    }
  };

  const findSignedIn = (token: string): SignedIn | undefined => {
    const signIn = file.read().signIns[asText(readToken(token)?.signIn)];
    const account = signIn && find(signIn.accountId);
    return account && { account, signIn };
  };
  const signedIn = (call: Call): SignedIn => {
    const found = findSignedIn(call.bearer);
    if (!found) throw expired();
    return found;
  };
  const expired = () =>
    new Refusal(401, 'Your session is no longer valid. Please sign in again.', { code: 'SESSION_INVALID' });

  /** Finds the sign-in of a refresh token, if the token is the newest one. */
  const findByRefreshToken = (token: string): SignIn | undefined => {
    const [id = '', generation = '', signature = ''] = token.split('.');
    const signIn = file.read().signIns[id];
    const isNewest = Number(generation) === signIn?.generation;
    return isNewest && isSame(signature, sign(`refresh ${id}.${generation}`)) ? signIn : undefined;
  };

  return {
    expired,
    start: (account: Account): Tokens => {
      const signIn = { id: newId(), accountId: account.id, generation: 1, refreshRequestId: '', renewedAt: Date.now() };
      return tokens({ account, signIn: store(signIn) });
    },
    accessToken,
    findSignedIn,
    signedIn,
    /**
     * For calls that decide who owns the account, or begin something new: a sign-in that was ended only finishes its
     * show.
     */
    signedInAsOwner: (call: Call): SignedIn => {
      const found = signedIn(call);
      if (found.signIn.endsWithShow)
        throw new Refusal(403, 'Your password was changed on another device. Sign in again after your show.');
      return found;
    },
    refresh: (token: string, refreshRequestId: string): Tokens => {
      const [id = '', generation = '', signature = ''] = token.split('.');
      const signIn = file.read().signIns[id];
      const account = signIn && find(signIn.accountId);
      if (!account || !isSame(signature, sign(`refresh ${id}.${generation}`))) throw expired();
      if (Number(generation) === signIn.generation) {
        const renewed = { ...signIn, generation: signIn.generation + 1, refreshRequestId, renewedAt: Date.now() };
        return tokens({ account, signIn: storeIfPossible(renewed, signIn) });
      }
      const isRetry = Number(generation) === signIn.generation - 1 && refreshRequestId === signIn.refreshRequestId;
      if (isRetry && refreshRequestId) return tokens({ account, signIn });
      // A replaced token that is used again has been copied, so the sign-in ends for everybody.
      end(id);
      throw expired();
    },
    /** From now on this browser's signature renews the sign-in, and the refresh token is invalid. */
    bindToBrowser: ({ signIn }: SignedIn, refreshToken: string, browser: NonNullable<SignIn['browser']>): void => {
      if (findByRefreshToken(refreshToken)?.id !== signIn.id) throw expired();
      store({ ...signIn, browser, generation: signIn.generation + 1, refreshRequestId: '', renewedAt: Date.now() });
    },
    findByHandle: (handle: string): SignedIn | undefined => {
      const signIn = Object.values(file.read().signIns).find(({ browser }) => browser?.handle === handle);
      const account = signIn && find(signIn.accountId);
      return account && { account, signIn };
    },
    renewed: ({ account, signIn }: SignedIn): SignedIn => ({
      account,
      signIn: storeIfPossible({ ...signIn, renewedAt: Date.now() }, signIn),
    }),
    end,
    /** Ends every sign-in of the account, even during a show. */
    endAll: (accountId: string): void => end(...ofAccount(accountId).map(({ id }) => id)),
    /** Ends the other sign-ins after a new password. One that a show depends on ends with the show. */
    endOthers: (accountId: string, exceptId = ''): void => {
      const others = ofAccount(accountId).filter(({ id }) => id !== exceptId);
      const inShow = others.filter((signIn) => isInShow(signIn));
      end(...others.filter((signIn) => !inShow.includes(signIn)).map(({ id }) => id));
      for (const signIn of inShow) {
        seenInShowAt.set(signIn.id, performance.now());
        store({ ...signIn, endsWithShow: Date.now() });
      }
    },
    /** The account's owner has ended the show from another device. */
    endWithShow: (signInId: string): void => {
      if (file.read().signIns[signInId]?.endsWithShow) end(signInId);
    },
    /** Returns a function that stops the watch. */
    watchShows: (given: typeof isInShow, everyMs = 2000): (() => void) => {
      isInShow = given;
      const clock = setInterval(endAfterShows, everyMs);
      clock.unref();
      return () => clearInterval(clock);
    },
    /** Ends the sign-in of a refresh token, even if the token has been replaced. */
    endByRefreshToken: (token: string): void => {
      const [id = '', generation = '', signature = ''] = token.split('.');
      if (isSame(signature, sign(`refresh ${id}.${generation}`))) end(id);
    },
    onEnded: (listener: (signInId: string) => void) => {
      onEnded.add(listener);
    },
    /** For a provider's new account whose profile is still missing. */
    temporaryToken: (user: { email: string; fullName: string; authMethod: string }): string =>
      writeToken({ tokenType: 'temporary-registration', user }, TEMPORARY_TOKEN_SECONDS),
    readTemporaryToken: (token: string) => {
      const claims = readToken(token);
      return claims?.tokenType === 'temporary-registration' ? asFields(claims.user) : undefined;
    },
  };
};
export type SignIns = ReturnType<typeof createSignIns>;
