/*
 * Declares the calls and events of the `update` domain as plain data. Only the session report
 * carries a shaper, which turns whatever state it is given into three definite booleans.
 */
import { event, openCall, shapedAcknowledged } from './declaration';

type SessionState = { isVero: boolean; isStartingVero: boolean; isRecording: boolean };
/**
 * A missing state or flag counts as false, so `{ isVero: true }` gives true, false, false.
 */
const sessionState = (state?: Partial<SessionState>): SessionState => ({
  isVero: Boolean(state?.isVero),
  isStartingVero: Boolean(state?.isStartingVero),
  isRecording: Boolean(state?.isRecording),
});

export const updates = {
  domain: 'update',
  members: {
    state: openCall(),
    download: openCall(),
    handOff: openCall(),
    install: openCall(),
    dismiss: openCall(),
    deferInstall: openCall(),
    reportSessionState: shapedAcknowledged(sessionState, 'update:session-state'),
    onAvailable: event<unknown>(),
    onDownloaded: event<unknown>(),
    onState: event<unknown>(),
    onError: event<unknown>(),
  },
};
