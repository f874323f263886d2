/*
 * Draws the settings dialog and its forms on made-up data, one exported component for each view.
 * The first three put a single form inside SettingsFrame, with a host or handlers that do nothing
 * lasting. The others come from sampleOf, which mounts the whole SettingsDialog inside a
 * SampleStudio whose state says which section is open.
 */
import { normalizeVarNeloUser } from '../features/auth/session/studioSession';
import type { StudioState } from '../studio/runtime';
import { SettingsDialog } from '../studio/settings';
import { EmailChange } from '../studio/settings/account/EmailChange';
import { PersonalInfoForm } from '../studio/settings/account/PersonalInfoForm';
import { InviteRulesForm } from '../studio/settings/InviteSettings';
import { SettingsFrame } from '../studio/settings/SettingsDialog';
import { settingsSections } from '../studio/settings/settingsTable';
import { SampleStudio } from './sampleStudio';

const nothing = () => {};
/**
 * The chosen camera and speaker ids each match a listed device, but the microphone id 'away'
 * matches none, so the samples include a selection whose device is absent. The sink ids in
 * outputMonitoring repeat selectedSpeakerId; change them together.
 */
const STATE: Partial<StudioState> = {
  user: normalizeVarNeloUser({
    _id: 'ines',
    fullName: 'Inés Gil',
    nickname: 'ines',
    email: 'ines@example.com',
    phoneNumber: '+34612345678',
    birthday: '29/02/1992',
  }),
  cameras: [{ deviceId: 'desk', label: 'Desk camera' }],
  microphones: [{ deviceId: 'headset', label: 'USB headset' }],
  speakers: [{ deviceId: 'phones', label: 'Headphones' }],
  selectedCameraId: 'desk',
  selectedMicrophoneId: 'away',
  selectedSpeakerId: 'phones',
  monitoringEnabled: true,
  outputMonitoring: { phase: 'active', requestedSinkId: 'phones', activeSinkId: 'phones' },
};

/**
 * Returns a component, not an element, so each export mounts its own SampleStudio. The two
 * settings keys come after the spread and therefore win over anything STATE might hold.
 */
const sampleOf = (settingsSection: string) => () => (
  <SampleStudio state={{ ...STATE, settingsOpen: true, settingsSection }}>
    <SettingsDialog />
  </SampleStudio>
);

/** A stand-in host. The samples never send their forms. */
const HOST = { update: async () => ({ ok: false as const, message: 'Nobody is asked here.' }) };

/**
 * The frame's section is picked by position, so reordering settingsSections changes the heading
 * around this form.
 */
export const Account = () => (
  <SampleStudio state={STATE}>
    <SettingsFrame section={settingsSections[0]} onOpen={nothing} onClose={nothing}>
      <PersonalInfoForm host={HOST} />
    </SettingsFrame>
  </SampleStudio>
);
export const NewEmail = () => (
  <SettingsFrame section={settingsSections[0]} onOpen={nothing} onClose={nothing}>
    <EmailChange host={HOST} email="ines@new.example" onSent={nothing} onConfirmed={nothing} onClose={nothing} />
  </SettingsFrame>
);
const INVITE_RULES = {
  mode: 'list',
  allow: [{ id: 't', nickname: 'tomas.berg', name: 'Tomas Berg' }],
  blocked: [{ id: 'b', nickname: 'busy.bee', name: 'busy.bee' }],
  autoJoinOwnVero: true,
};
/**
 * The host answers load at once with INVITE_RULES, so the form gets its data the way it would from
 * a real host, through a promise.
 */
export const Invitations = () => (
  <SettingsFrame section={settingsSections[2]} onOpen={nothing} onClose={nothing}>
    <InviteRulesForm host={{ load: async () => ({ ok: true, settings: INVITE_RULES }) }} />
  </SettingsFrame>
);
export const Stream = sampleOf('stream');
export const Video = sampleOf('video');
export const Audio = sampleOf('audio');
export const Devices = sampleOf('devices');
export const Watermark = sampleOf('watermark');
export const WebinarProfile = sampleOf('webinarProfile');
export const Permissions = sampleOf('permissions');
export const Hotkeys = sampleOf('hotkeys');
export const Advanced = sampleOf('advanced');
