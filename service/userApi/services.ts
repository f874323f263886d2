import type { Accounts } from '../accounts/accounts';
import type { InviteSettings } from '../accounts/inviteSettings';
import type { Mail } from '../accounts/mail';
import type { PasswordCheck } from '../accounts/passwordCheck';
import type { PasswordChallenge } from '../accounts/passwords';
import type { SignIns } from '../accounts/signIns';
import type { Verification } from '../accounts/verification';
import type { Chat } from '../chat/chat';
import type { DataFile } from '../data/dataFile';
import type { Pictures } from '../data/pictures';
import type { Broadcasts } from '../mediaApi/broadcasts';
import type { Consents } from '../oauth/consents';
import type { Plain } from '../plain/differences';
import type { ConnectedAccounts } from '../platforms/connectedAccounts';
import type { Providers } from '../platforms/providers';
import type { Productions } from '../productions/productions';
import type { Rooms } from '../realtime/rooms';

/** The services behind the user API. Each resource takes the ones that it uses. */
export type UserServices = {
  accounts: Accounts;
  inviteSettings: InviteSettings;
  signIns: SignIns;
  challenge: PasswordChallenge;
  passwordCheck: PasswordCheck;
  verification: Verification;
  mail: Mail;
  providers: Providers;
  consents: Consents;
  connectedAccounts: ConnectedAccounts;
  rooms: Rooms;
  productions: Productions;
  broadcasts: Broadcasts;
  chat: Chat;
  plain: Plain;
  /** The address to which guests and hosts send, and from which they receive. */
  mediaAddress: string;
  /** Other computers reach the service, too. */
  isOpenToOthers: boolean;
  appEnvironment: DataFile<Record<string, Record<string, string>>>;
  /** The pictures in support tickets. */
  screenshots: Pictures;
  /** Opens a file in the data folder for one resource alone. */
  dataFile: <Content>(name: string, initial: Content) => DataFile<Content>;
};
