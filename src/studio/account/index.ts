export { createAccountRefresh, useAccount } from './accountRefresh';
export { accountLineOf, displayNameOf } from './userName';
