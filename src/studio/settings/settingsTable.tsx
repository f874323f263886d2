/*
 * Ties the title, text and icon of a settings section to the component that draws it, so that
 * order and content live in one constant. The rows are checked against the row type, while `as
 * const` keeps their ids as literals, from which a union of the section ids can be derived. The
 * table must have at least one row, so its first element can be read without a check for
 * undefined. It holds references to components and no state.
 */
import {
  AudioLines,
  BadgeCheck,
  IdCard,
  Info,
  Keyboard,
  Mic,
  Monitor,
  Radio,
  ShieldCheck,
  UserRound,
  UserRoundPlus,
} from 'lucide-react';
import type { ComponentType } from 'react';
import type { IconDrawing } from '../../ui';
import { AdvancedSettings } from './AdvancedSettings';
import { AudioSettings } from './AudioSettings';
import { AccountSettings } from './account/AccountSettings';
import { DeviceSettings } from './DeviceSettings';
import { HotkeySettings } from './HotkeySettings';
import { InviteSettings } from './InviteSettings';
import { PermissionSettings } from './PermissionSettings';
import { StreamSettings } from './StreamSettings';
import { VideoSettings } from './VideoSettings';
import { WatermarkSettings } from './WatermarkSettings';
import { WebinarProfileSettings } from './WebinarProfileSettings';

/**
 * The shape that a row must satisfy. A missing or misspelt field is a compile error at the table,
 * not a blank section at run time.
 */
export type SettingsRow = {
  /**
   * Identifies the section and has to be unique. The type does not catch two rows with the same
   * id, so compare with the existing rows before adding one.
   */
  id: string;
  label: string;
  /** Under the title of the section. */
  description: string;
  icon: IconDrawing;
  /**
   * Takes no props, so a section must get its data from hooks or stores. It is a component, not an
   * element: nothing of it runs until it is rendered.
   */
  Body: ComponentType;
};

/** The sections of the dialog, in order. A new section is one row here. */
export const settingsSections = [
  {
    id: 'account',
    label: 'Personal info',
    description: 'Your details and the password you sign in with.',
    icon: UserRound,
    Body: AccountSettings,
  },
  {
    id: 'webinarProfile',
    label: 'Webinar profile',
    description: 'What people in your webinars see when you are on stage.',
    icon: IdCard,
    Body: WebinarProfileSettings,
  },
  {
    id: 'invitations',
    label: 'Invitations',
    description: 'Who may invite you to their broadcast.',
    icon: UserRoundPlus,
    Body: InviteSettings,
  },
  {
    id: 'stream',
    label: 'Stream',
    description: 'Encoder and connection defaults used by new productions.',
    icon: Radio,
    Body: StreamSettings,
  },
  {
    id: 'video',
    label: 'Video',
    description: 'Canvas, output and hardware-encoding preferences.',
    icon: Monitor,
    Body: VideoSettings,
  },
  {
    id: 'audio',
    label: 'Audio',
    description: 'Sample rate, monitoring and channel behavior.',
    icon: AudioLines,
    Body: AudioSettings,
  },
  {
    id: 'devices',
    label: 'Devices',
    description: 'Preferred capture devices and permission status.',
    icon: Mic,
    Body: DeviceSettings,
  },
  {
    id: 'watermark',
    label: 'Watermark',
    description: 'Preview the real watermark size and placement in 16:9 or 9:16 output.',
    icon: BadgeCheck,
    Body: WatermarkSettings,
  },
  {
    id: 'permissions',
    label: 'Permissions',
    description: 'Review operating-system access required by Studio.',
    icon: ShieldCheck,
    Body: PermissionSettings,
  },
  {
    id: 'hotkeys',
    label: 'Keyboard shortcuts',
    description: 'Assign keyboard shortcuts to real production, source and workspace actions.',
    icon: Keyboard,
    Body: HotkeySettings,
  },
  {
    id: 'advanced',
    label: 'Advanced & About',
    description: 'Diagnostics, updates and build information for support.',
    icon: Info,
    Body: AdvancedSettings,
  },
] as const satisfies readonly [SettingsRow, ...SettingsRow[]];
