import type { ComponentType } from 'react';
import { Ambient } from '../ui';
import * as broadcast from './broadcastSamples';
import { ComponentSheet } from './ComponentSheet';
import * as cameras from './cameraSamples';
import * as chat from './chatSamples';
import * as contributor from './contributorSamples';
import * as destinations from './destinationSamples';
import * as deviceSetup from './deviceSetupSamples';
import * as dialogs from './dialogSamples';
import * as editor from './editorSamples';
import * as guests from './guestSamples';
import * as live from './liveSamples';
import * as media from './mediaSamples';
import * as news from './newsSamples';
import * as operator from './operatorSamples';
import * as panels from './panelSamples';
import * as projects from './projectSamples';
import * as recording from './recordingSamples';
import * as screenShares from './screenShareSamples';
import * as settings from './settingsSamples';
import * as signIn from './signInSamples';
import * as sound from './soundSamples';
import * as sources from './sourceSamples';
import * as support from './supportSamples';
import * as webinar from './webinarSamples';
import * as workspace from './workspaceSamples';

/**
 * Every screen, panel and dialog with sample data. The key is the name of its picture. `npm run screens` takes pictures of
 * all of them, in both window sizes. To add one, add an entry here.
 */
export const screens: Record<string, ComponentType> = {
  components: ComponentSheet,

  'screen-before': () => <Ambient />,
  'screen-login': signIn.Login,
  'screen-sign-up': signIn.SignUp,
  'screen-code': signIn.Code,
  'screen-recovery': signIn.Recovery,
  'screen-restoring': signIn.Restoring,
  'screen-sign-in-refused': signIn.SignInRefused,
  'screen-studio': workspace.Studio,
  'screen-editor': editor.Editing,
  'dialog-workspace': workspace.WorkspaceManager,
  'dialog-windows': workspace.WindowsManager,
  'panel-teleprompter': workspace.Teleprompter,

  'screen-webinar': webinar.Room,
  'screen-webinar-chat': webinar.Chat,
  'dialog-webinar-intro': webinar.Intro,
  'dialog-webinar-schedule': webinar.Schedule,
  'dialog-webinar-plans': webinar.Plans,
  'dialog-webinar-end': webinar.End,

  'dialog-add-camera': cameras.AddCamera,
  'dialog-camera-refused': cameras.CameraRefused,
  'dialog-device-setup': deviceSetup.DeviceSetup,
  'dialog-add-source': sources.AddSource,
  'dialog-text': sources.EditText,
  'dialog-filters': sources.EditFilters,
  'dialog-image-library': sources.ImageLibrary,
  'dialog-audio-library': media.AudioLibrary,
  'dialog-clip': media.EditClip,
  'panel-clip-transport': media.ClipTransport,
  'dialog-web-library': sources.WebLibrary,
  'dialog-web-overlay': sources.EditOverlay,
  'dialog-rtmp-input': sources.EncoderInput,
  'dialog-share-screen': screenShares.ShareScreen,
  'dialog-nothing-to-share': screenShares.NothingToShare,
  'dialog-end-vero': dialogs.EndVero,
  'dialog-delete-scene': dialogs.DeleteScene,
  'dialog-notice': dialogs.SavedNotice,
  'dialog-question': dialogs.Question,
  'dialog-exit': dialogs.ExitStudio,
  'dialog-settings-account': settings.Account,
  'dialog-settings-email': settings.NewEmail,
  'dialog-settings-invitations': settings.Invitations,
  'dialog-settings-stream': settings.Stream,
  'dialog-settings-video': settings.Video,
  'dialog-settings-audio': settings.Audio,
  'dialog-settings-devices': settings.Devices,
  'dialog-settings-watermark': settings.Watermark,
  'dialog-settings-webinar': settings.WebinarProfile,
  'dialog-settings-permissions': settings.Permissions,
  'dialog-settings-hotkeys': settings.Hotkeys,
  'dialog-settings-advanced': settings.Advanced,
  'menu-account': dialogs.AccountMenu,
  notices: dialogs.Notices,

  'panels-empty': panels.EmptyPanels,
  'panels-wrong': panels.PanelsInTrouble,
  'panels-cards': panels.Cards,
  'panel-sources': sources.SourcePanels,
  'panel-stage': panels.Stages,

  'panel-chat': chat.Rooms,
  'dialog-community-chat': chat.Community,

  'panel-destinations': destinations.DestinationPanels,
  'dialog-hub-home': destinations.HubHome,
  'dialog-hub-accounts': destinations.HubAccounts,
  'dialog-hub-server': destinations.HubServer,

  'notices-broadcast': broadcast.Alerts,
  'notice-sign-in-refused': broadcast.RefusedSignIn,
  'notice-sign-in-refused-on-air': broadcast.RefusedDuringShow,
  'notices-guests': guests.GuestNotices,
  'dialog-invite': guests.InviteGuests,
  'dialog-join': contributor.Join,
  'panel-contributor': contributor.Contributing,
  'screen-guest-landing': contributor.GuestRouteUnavailable,
  'screen-phone': contributor.StudioOnPhone,
  'dialog-guest-room': guests.Room,
  'dialog-routing': sound.Routing,
  'dialog-vero-failed': broadcast.Failed,
  'dialog-recovery-given-up': broadcast.GivenUp,

  'dialog-tickets': support.Tickets,
  'dialog-ticket': support.Conversation,
  'dialog-new-ticket': support.NewTicket,
  'dialog-update': news.Update,
  'dialog-update-download': news.Downloading,
  'dialog-update-required': news.Required,
  'dialog-whats-new': news.WhatsNew,
  'dialog-announcement': news.Message,

  'dialog-projects': projects.AllProjects,
  'dialog-project-presets': projects.LoadedPreset,

  'dialog-recording': recording.Recording,
  'dialog-clips': recording.Clips,

  'dialog-event-log': operator.Log,
  'dialog-ready-check': operator.Ready,
  'dialog-monitor': operator.Monitor,
  'dialog-recovery': operator.Recovery,
  'dialog-stream-health': operator.Health,
  'dialog-statistics': operator.Audience,
  'dialog-advanced-outputs': operator.Outputs,
  'dialog-lost-microphone': operator.LostMicrophone,
  'dialog-channel-effects': operator.Effects,
  'dialog-alert-box': operator.Alerts,

  'panel-mixer': sound.Mixer,
  'dialog-full-mixer': sound.Full,
  'dialog-add-audio': sound.AddAudioSource,
  'dialog-add-daw': sound.AddDawAudio,

  'live-layers': live.Layers,
  'live-notice': live.FailingNotice,
  'live-mixer': live.BusyMixer,
};
