import type { Accounts } from '../accounts/accounts';
import type { InviteSettings } from '../accounts/inviteSettings';
import type { PasswordCheck } from '../accounts/passwordCheck';
import type { PasswordChallenge } from '../accounts/passwords';
import type { Post } from '../accounts/post';
import type { SignIns } from '../accounts/signIns';
import type { Verification } from '../accounts/verification';
import type { Chat } from '../chat/chat';
import type { DataFile } from '../data/dataFile';
import type { Pictures } from '../data/pictures';
import type { Broadcasts } from '../mediaApi/broadcasts';
import type { Consents } from '../oauth/consents';
import type { ConnectedAccounts } from '../platforms/connectedAccounts';
import type { Providers } from '../platforms/providers';
import type { Productions } from '../productions/productions';
import type { Rooms } from '../realtime/rooms';

/** What the resources of the user API work with. Each takes what it uses. */
export type UserServices = {
  accounts: Accounts;
  inviteSettings: InviteSettings;
  signIns: SignIns;
  challenge: PasswordChallenge;
  passwordCheck: PasswordCheck;
  verification: Verification;
  post: Post;
  providers: Providers;
  consents: Consents;
  connectedAccounts: ConnectedAccounts;
  rooms: Rooms;
  productions: Productions;
  broadcasts: Broadcasts;
  chat: Chat;
  /** Where guests and hosts send and receive. */
  mediaAddress: string;
  appEnvironment: DataFile<Record<string, Record<string, string>>>;
  /** Of the tickets. */
  screenshots: Pictures;
  /** A file of the resource's own in the data folder. */
  dataFile: <Content>(name: string, initial: Content) => DataFile<Content>;
};
