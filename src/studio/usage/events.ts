/*
 * Ties each event name to the shape of its details, so that code which pairs a name with the wrong
 * details does not compile. The press and state watchers build values of the derived union and
 * pass them to a `Tell`. Two helpers settle what else goes along: whether an event carries the
 * on-air flag, and how much of a web address is kept.
 */
import type { ParticipantChange, WebinarSwitches } from '../../../bridge/guests/production';

/**
 * These strings go out unchanged as `kind`, so renaming one changes what the service receives.
 */
export type SourceKind =
  | 'camera'
  | 'screenShare'
  | 'gameCapture'
  | 'image'
  | 'video'
  | 'audio'
  | 'webOverlay'
  | 'text'
  | 'guest'
  | 'externalRtmp'
  | 'dawAudio'
  | 'chatBox'
  | 'alertBox'
  | 'logo';

/**
 * Every event that the service gets, with its details: codes, counts and switches. The only names are the host of a web
 * overlay's address and the program of a DAW.
 */
type Events = {
  'source.added': { kind: SourceKind; domain?: string; hostApp?: string | null };
  'source.removed': { kind: SourceKind };
  'source.toggled': { kind: SourceKind; on: boolean };
  'filter.added': { filter: string; target: 'camera' | 'media' };
  'program.take': { type: 'cut' | 'fade' };
  'program.autoMode': { on: boolean };
  'mode.switched': { mode: 'twoScreens' | 'single' };
  'scene.switched': object;
  'destination.added': { platform: string };
  'destination.removed': { platform: string };
  'destination.toggled': { platform: string; on: boolean };
  'destination.veroChanged': object;
  'vero.requested': object;
  'vero.stopRequested': object;
  'vero.restarted': object;
  'vero.confirmed': { destinations: number; twoScreens: boolean };
  'vero.failed': { reason: string; during: 'start' };
  'vero.stopped': { reason: string; during?: 'vero' };
  'vero.canceled': object;
  'vero.reconnecting': object;
  'recording.started': object;
  'recording.stopped': object;
  'replay.started': object;
  'replay.saved': object;
  'snapshot.captured': object;
  'guest.invited': { role: string; autoApprove: boolean; named: boolean };
  'guest.admission': { status: 'approved' | 'declined' };
  'guest.removed': object;
  'guest.productionEnded': object;
  'guest.joinStarted': { output: 'program' };
  'guest.joined': { kind: 'guest' | 'webinar' };
  'guest.left': object;
  'system.switched': { to: 'varnelo' | 'varbinar' };
  'webinar.invited': { role: string; autoApprove: boolean; named: boolean };
  'webinar.opened': object;
  'webinar.closed': object;
  'webinar.configured': WebinarSwitches;
  'webinar.participantChanged': ParticipantChange;
  'webinar.handsLowered': object;
  'audio.muteToggled': { muted: boolean; type: string };
  'drawing.stroke': object;
  'drawing.cleared': object;
  'canvas.undo': object;
  'canvas.redo': object;
  'comment.sent': object;
  'backstage.messageSent': object;
  'settings.opened': { section: string };
  'broadcastHub.opened': { platform: string | null };
  'joinProduction.opened': object;
  'programMonitor.opened': object;
  'deviceSetup.opened': object;
  'hotkey.run': { actionId: string; from: 'keyboard' | 'external' };
  'preset.loaded': object;
};

/**
 * Makes one pair of name and props for each key of `Events`, then joins the pairs into a union.
 * Checking `name` therefore narrows `props`. Two independent fields would let "source.removed"
 * travel with the details of "mode.switched".
 */
export type UsageHappening = { [Name in keyof Events]: { name: Name; props: Events[Name] } }[keyof Events];
/**
 * Returns nothing, so a watcher cannot learn whether its event was counted or dropped.
 */
export type Tell = (happening: UsageHappening) => void;

/** These events mean the same on air and off air, so the service is not told which it was. */
const SAME_OFF_AIR: readonly UsageHappening['name'][] = [
  'vero.requested',
  'vero.stopRequested',
  'vero.restarted',
  'vero.confirmed',
  'vero.failed',
  'vero.stopped',
  'vero.canceled',
  'vero.reconnecting',
  'guest.joinStarted',
  'guest.joined',
  'guest.left',
  'settings.opened',
  'broadcastHub.opened',
  'joinProduction.opened',
  'programMonitor.opened',
  'deviceSetup.opened',
  'hotkey.run',
  'preset.loaded',
];
/**
 * An event missing from the list counts as dependent, so a new one gets the flag unless it is
 * added there. "source.added" gives true, "hotkey.run" gives false.
 */
export const dependsOnVero = (name: UsageHappening['name']): boolean => !SAME_OFF_AIR.includes(name);

/** The host name of a web address, and nothing else of it. */
export const hostOf = (address: string): string => {
  try {
    const { hostname } = new URL(/^[a-z][a-z0-9+.-]*:\/\//i.test(address) ? address : `https://${address}`);
    return hostname
      .toLowerCase()
      .replace(/^www\./, '')
      .slice(0, 80);
  } catch {
    // Reached when the address cannot be parsed, as with "no address", whose space is not allowed
    // in a host.
    return '';
  }
};
