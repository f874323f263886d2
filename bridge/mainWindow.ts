import type { AccountUpdate, AccountUpdateAnswer, EmailCode, PasswordChange } from './account';
import type {
  AuthAnswer,
  BrowserStep,
  ClearedSession,
  CountryGuess,
  FieldAvailability,
  LegacyMigration,
  Registration,
  RegistrationCompletion,
  RestoredSession,
  SessionTokens,
  SignedIn,
  VerificationChannel,
} from './auth';
import {
  acknowledged,
  call,
  event,
  heardAs,
  message,
  type Namespace,
  type OfferedNamespace,
  openCall,
  type Result,
  shapedAcknowledged,
  shapedAnswer,
  shapedCall,
  shapedMessage,
} from './declaration';
import type * as desktop from './desktop';
import type { DeviceUsers, NamedDevice } from './devices';
import type * as images from './images';
import type * as logs from './logs';
import type { NetworkHealthAnswer, RtmpProbeResult } from './network';
import type {
  PlatformAccountsAnswer,
  PlatformAccountsRequest,
  PlatformConnectRequest,
  PlatformConnectResult,
  PlatformLogoutAnswer,
  PlatformLogoutRequest,
  TelegramAnswer,
  TelegramRefusal,
} from './platforms';
import type { OpenedProcessAudio } from './processAudio';
import type * as projects from './projects';
import type { ProjectResult } from './projects';
import type * as recording from './recording';
import type { SavedRtmpDestination, SavedRtmpList, SavedRtmpSaved } from './savedRtmp';
import * as shapes from './shapes';
import type * as stream from './stream';
import type {
  OpenedStudioWindow,
  StudioDisplay,
  StudioWindowDescriptor,
  StudioWindowRegistry,
  StudioWindowRequest,
  WindowPlacement,
} from './studioWindows';
import type { WatermarkChoice, WatermarkRequest } from './watermark';
import { webOverlay } from './webOverlay';

/** What this program says about itself, to the service and to its pages. */
export type DesktopClientMetadata = {
  appVersion: string;
  version: string;
  buildVersion: string;
  clientVersion: string;
  appBuildNumber: string;
  platform: 'desktop';
  clientType: 'desktop';
  deviceType: 'desktop';
  devicePlatform: 'pc';
  registrationSource: 'studio_desktop';
  broadcastSource: 'studio_desktop';
  os: string;
  environment: string;
};
export type ClientEnvironment = DesktopClientMetadata & { userApiBaseUrl: string; mediaApiBaseUrl: string };
type SavedRtmpRequest = ReturnType<typeof shapes.savedRtmpInput>;
export type StudioFiles = { root: string; subfolders: readonly string[] };
/** The workspace as the service keeps it for the account; null when it keeps none. */
export type StoredWorkspaceLayout = { layout: object | null; updatedAt: string | null };
/** An item of the page's local storage: an account's own, or one of everybody who uses this computer. */
export type StoredItemPlace = { account: string | null; key: string };
/** The higher revision is the newer one. Without a text the item has been removed. */
export type StoredItem = { key: string; revision: number; text: string | null };
/** What attendees of a webinar read about the person who hosts it. */
export type PublicProfile = { bio: string; linkedinUrl: string; websiteUrl: string };

const exitCode = (payload: unknown): number | null => {
  const code = (payload as { code?: unknown } | null)?.code;
  return typeof code === 'number' ? code : null;
};

/** Every namespace, method and channel of the main window's bridge, in the order in which the page gets them. */
export const mainWindowBridge = {
  studioConfig: {
    domain: 'studio-config',
    members: {
      setAccount: call<string | null, true>(),
    },
  },
  pageStorage: {
    domain: 'page-storage',
    members: {
      read: call<Pick<StoredItemPlace, 'account'>, Result<{ items: StoredItem[] }>>(),
      write: call<StoredItemPlace & StoredItem>(),
      setAside: call<StoredItemPlace>(),
    },
  },
  app: {
    domain: 'app',
    members: {
      version: call<undefined, string>(),
      getLaunchAtStartup: openCall(),
      environment: call<undefined, ClientEnvironment>(),
      studioFilesPath: call<undefined, StudioFiles>(),
      confirmClose: call<undefined, void>(),
      saveRecording: call<recording.WholeRecording, Result<{ filePath: string }>>('recording:save'),
      setBroadcastPriority: shapedCall(shapes.activeOnly),
      setLaunchAtStartup: shapedCall(shapes.enabledAsGiven),
      openPrivacySettings: shapedCall(shapes.kindAsGiven),
      readBundledAsset: shapedCall<[url: string], { url: string }, Uint8Array>(shapes.addressText),
      setExcludedFromCapture: shapedCall<
        Parameters<typeof shapes.excludedSources>,
        ReturnType<typeof shapes.excludedSources>,
        desktop.CaptureExclusion
      >(shapes.excludedSources),
      rendererReady: acknowledged<undefined>(),
      heartbeat: acknowledged<undefined>(),
      onCloseRequest: event<undefined>('app:request-close'),
      onMirroredScreens: event<desktop.MirroredScreens>(),
    },
  },
  windows: {
    domain: 'studio-window',
    members: {
      listDisplays: call<undefined, Result<{ displays: StudioDisplay[] }>>(),
      list: call<undefined, Result<StudioWindowRegistry>>(),
      /** The Studio is there again: what was open shows it. */
      resume: call<undefined, Result<StudioWindowRegistry>>(),
      open: call<StudioWindowRequest, OpenedStudioWindow>(),
      setPresentation: call<{ windowId: string } & WindowPlacement, Result<{ window: StudioWindowDescriptor }>>(),
      focus: shapedCall(shapes.windowById),
      close: shapedCall(shapes.windowById),
      /** The window's content is drawn. */
      ready: shapedMessage(shapes.windowById),
      closeAll: message<undefined>(),
      focusOwner: call<undefined, Result>(),
      onRegistryChanged: event<StudioWindowRegistry>(),
    },
  },
  projects: {
    domain: 'projects',
    members: {
      list: call<undefined, ProjectResult<{ projects: projects.ProjectListEntry[]; root: string }>>(),
      create: shapedAnswer<ProjectResult<projects.ReadProject>>()(shapes.projectManifest),
      save: shapedAnswer<ProjectResult<projects.ReadProject>>()(shapes.projectManifest),
      open: shapedAnswer<ProjectResult<projects.ReadProject>>()(shapes.projectFolder),
      reveal: shapedAnswer<ProjectResult<{ path: string }>>()(shapes.projectFolder),
      rename: shapedAnswer<ProjectResult<projects.ReadProject>>()(shapes.projectRename),
      savePreset: shapedAnswer<ProjectResult<projects.SavedPreset>>()(shapes.presetToSave),
      loadPreset: shapedAnswer<ProjectResult<{ preset: unknown }>>()(shapes.presetById),
      deletePreset: shapedAnswer<ProjectResult<{ manifest: unknown }>>()(shapes.presetById),
      renamePreset: shapedAnswer<ProjectResult<projects.SavedPreset>>()(shapes.presetRename),
      duplicatePreset: shapedAnswer<ProjectResult<projects.SavedPreset>>()(shapes.presetCopy),
      /** Into the image library. Answers where each lies there; what is missing has no file. */
      takeAssets: shapedAnswer<ProjectResult<{ files: Record<string, string> }>>()(shapes.projectAssets),
    },
  },
  updates: {
    domain: 'update',
    members: {
      state: openCall(),
      download: openCall(),
      handOff: openCall(),
      install: openCall(),
      dismiss: openCall(),
      deferInstall: openCall(),
      reportSessionState: shapedAcknowledged(shapes.sessionState, 'update:session-state'),
      onAvailable: event<unknown>(),
      onDownloaded: event<unknown>(),
      onState: event<unknown>(),
      onError: event<unknown>(),
    },
  },
  perf: {
    domain: 'perf',
    members: {
      begin: openCall(),
      sample: openCall(),
      end: openCall(),
      reveal: openCall(),
      write: shapedAcknowledged(shapes.profileLines),
    },
  },
  hardware: {
    domain: 'hardware',
    members: {
      prepare: openCall(),
      status: openCall(),
      onPreparing: event<unknown>(),
    },
  },
  auth: {
    domain: 'auth',
    members: {
      login: call<{ email: string; password: string }, AuthAnswer<SignedIn>>(),
      resetPassword: call<{ email: string }, AuthAnswer<{ message: string }>>(),
      socialLogin: call<{ provider: string }, AuthAnswer<SignedIn & { isRegister: boolean; isNewUser: boolean }>>(),
      cancelSocialLogin: call<undefined, AuthAnswer<{ cancelled: boolean }>>(),
      register: call<Registration, AuthAnswer<SessionTokens>>(),
      completeRegistration: call<
        RegistrationCompletion,
        AuthAnswer<SessionTokens & { verificationRequired: boolean; verificationChannel?: string }>
      >(),
      verifyOtp: call<
        { token: string; email: string; code: string; verificationChannel?: VerificationChannel },
        AuthAnswer<SessionTokens>
      >(),
      resendOtp: call<
        { token: string; userId: string; verificationChannel?: VerificationChannel },
        AuthAnswer<{ status: number }>
      >(),
      validateField: call<{ field: string; value: unknown }, FieldAvailability>(),
      countryByIp: call<undefined, CountryGuess>(),
      restoreSession: call<undefined, AuthAnswer<RestoredSession>>(),
      refreshSession: call<undefined, AuthAnswer<SessionTokens>>(),
      updatePhone: call<{ token: string; userId: string; newPhoneNumber: string }, AuthAnswer<{ status: number }>>(),
      logout: call<undefined, AuthAnswer<{ cleared: ClearedSession }>>(),
      migrateLegacySession: shapedCall<[payload: { refreshToken?: string }], { refreshToken: string }, LegacyMigration>(
        shapes.refreshTokenOnly,
      ),
      onExternalBrowserOpened: event<BrowserStep>(),
      onExternalBrowserReturned: event<BrowserStep>(),
    },
  },
  devices: {
    domain: 'devices',
    members: {
      list: openCall(),
      microphoneUsers: call<undefined, DeviceUsers>(),
      cameraUsers: shapedCall<[], 'webcam', DeviceUsers>(() => 'webcam', 'devices:microphone-users'),
      /** What the system takes when nothing is chosen. Null where no sound server answers. */
      defaultSoundDevices: call<undefined, NamedDevice[] | null>(),
      /** They have been pulled this moment. */
      onSoundDevicesPulled: event<NamedDevice[]>(),
      onSoundDevicesChanged: event(),
    },
  },
  desktop: {
    domain: 'desktop',
    members: {
      getSources: call<undefined, desktop.PickerSource[]>('desktop:sources'),
      /** After `getSources`: the list again, with those pictures only that have changed since. */
      refreshSources: call<undefined, desktop.PickerSource[]>(),
      /** The picker has closed. */
      releaseSources: message<undefined>(),
      listSourceNames: call<undefined, desktop.DesktopSourceName[]>('desktop:source-names'),
      prepareCaptureSource: shapedCall<[desktop.CaptureRequest], desktop.CaptureRequest, desktop.PreparedCapture>(
        shapes.preparedSource,
        'screen-capture:prepare-source',
      ),
      requestDisplayMedia: call<{ audioRequested: boolean }, desktop.DisplayMedia>('screen-capture:display-media'),
      getBootstrapSnapshot: shapedCall<[desktop.StillRequest], desktop.StillRequest, desktop.DesktopStill>(
        shapes.snapshotSource,
        'screen-capture:bootstrap-snapshot',
      ),
      resetCaptureContext: shapedCall<[reason: string], { reason: string }, desktop.CaptureReset>(
        shapes.resetReason,
        'screen-capture:reset',
      ),
    },
  },
  admission: {
    domain: 'admission',
    members: {
      clear: openCall(),
      notify: shapedCall(shapes.admissionNotice),
      onAction: event<unknown>(),
    },
  },
  processAudio: {
    domain: 'process-audio',
    members: {
      open: shapedCall<[id: string, sourceId: string], { id: string; sourceId: string }, OpenedProcessAudio>(
        shapes.processAudioSource,
      ),
      close: shapedCall<[id: string], { id: string }, { ok: boolean }>(shapes.processAudioId),
    },
  },
  dawAudio: {
    domain: 'daw-audio',
    members: {
      available: openCall(),
      listInstances: openCall('daw-audio:list'),
      connect: shapedCall(shapes.dawInstance),
      disconnect: shapedCall(shapes.dawInstance),
      onInstances: heardAs((payload): [unknown[]] => [Array.isArray(payload) ? payload : []]),
      onHostGone: heardAs((payload): [{ code: number | null }] => [{ code: exitCode(payload) }]),
    },
  },
  nativeCapture: {
    domain: 'native-capture',
    members: {
      available: openCall(),
      connect: openCall(),
      onHostGone: event(),
    },
  },
  webOverlay,
  assets: {
    domain: 'assets',
    members: {
      chooseImage: call<undefined, Result<images.ChosenImage>>(),
      listImages: call<undefined, Result<{ images: images.LibraryImage[] }>>(),
      readImage: call<{ filePath: string }, Result<images.ReadImage>>(),
      deleteImage: call<{ filePath: string }>(),
    },
  },
  recording: {
    domain: 'recording',
    members: {
      getFolder: call<undefined, { folder: string }>(),
      getStorage: call<undefined, recording.RecordingStorage>(),
      chooseFolder: call<undefined, Result<{ folder: string }>>(),
      start: call<recording.RecordingRequest, recording.RecordingStart>(),
      stop: call<{ startedAt?: number }, recording.RecordingEnd>(),
      reveal: call<{ filePath: string }, Result<{ filePath: string }>>(),
      /** Answered at once. A refusal says why the recording cannot go on. */
      append: call<Uint8Array>(),
      /** Finishes the part files that a quit, a crash or a full disk has left. */
      finishInterrupted: call<undefined, recording.RecordingEnd[]>(),
      /** The Studio quits. */
      onStopRequest: event<undefined>(),
    },
  },
  clips: {
    domain: 'clip',
    members: {
      save: call<recording.ReplayMedia, Result<{ filePath: string; bytes: number }>>(),
      list: call<undefined, recording.ClipList>(),
      reveal: call<{ filePath: string }>(),
    },
  },
  snapshot: {
    domain: 'snapshot',
    members: {
      save: call<{ base64: string }, Result<{ filePath: string }>>(),
      reveal: call<{ filePath: string }>(),
    },
  },
  user: {
    domain: 'user',
    members: {
      refresh: call<{ token?: string }, AuthAnswer<SignedIn>>(),
      setHandle: call<{ token?: string; nickname: string; category: string }, AuthAnswer<SignedIn>>(),
      postComment: openCall(),
    },
  },
  watermark: {
    domain: 'watermark',
    members: {
      chooseImage: call<undefined, WatermarkChoice>(),
      upload: call<WatermarkRequest & { base64: string }, AuthAnswer<SignedIn>>(),
      display: call<WatermarkRequest & { displayLogo: boolean }, AuthAnswer<SignedIn>>(),
      resetDefault: call<WatermarkRequest, AuthAnswer<SignedIn>>(),
    },
  },
  workspaceLayout: {
    domain: 'workspace-layout',
    members: {
      load: call<{ token?: string }, Result<StoredWorkspaceLayout>>(),
      save: call<{ token?: string; layout: object }, Result<{ updatedAt: string | null }>>(),
    },
  },
  publicProfile: {
    domain: 'public-profile',
    members: {
      load: call<{ token?: string }, Result<{ profile: PublicProfile | null }>>(),
      save: call<{ token?: string; profile: Partial<PublicProfile> }, Result<{ profile: PublicProfile | null }>>(),
    },
  },
  account: {
    domain: 'account',
    members: {
      update: call<AccountUpdate, AccountUpdateAnswer>(),
      changePassword: call<PasswordChange, AuthAnswer<{ message: string }>>(),
      verifyEmailChange: call<EmailCode, AuthAnswer<{ status: number; token: string; email: string }>>(),
      resendEmailChange: call<{ token?: string }, AuthAnswer<{ status: number }>>(),
    },
  },
  analytics: {
    domain: 'analytics',
    members: {
      session: openCall(),
      events: openCall(),
      broadcast: openCall(),
    },
  },
  announcements: {
    domain: 'announcements',
    members: {
      next: openCall(),
      shown: openCall(),
      clicked: openCall(),
    },
  },
  invitations: {
    domain: 'invitations',
    members: {
      pending: openCall(),
      hold: openCall(),
      accept: openCall(),
      decline: openCall(),
    },
  },
  roomEvents: {
    domain: 'room-events',
    members: {
      subscribe: openCall(),
      unsubscribe: openCall(),
      subscribeAccount: openCall(),
      unsubscribeAccount: openCall(),
      onChanged: event<unknown>(),
      onVero: event<unknown>(),
      onAccount: event<unknown>(),
      onTicketReply: event<unknown>(),
    },
  },
  contactTickets: {
    domain: 'contact-tickets',
    members: {
      mine: openCall(),
      get: openCall(),
      reply: openCall(),
      close: openCall(),
      create: openCall(),
      notifyReply: openCall('contact-tickets:notify'),
      onOpenTicket: event<unknown>('contact-tickets:open'),
    },
  },
  inviteSettings: {
    domain: 'invite-settings',
    members: {
      load: openCall(),
      setMode: openCall(),
      allow: openCall(),
      disallow: openCall(),
      unblock: openCall(),
      setAutoJoinOwnVero: openCall('invite-settings:set-own-live'),
    },
  },
  network: {
    domain: 'network',
    members: {
      health: call<undefined, NetworkHealthAnswer>(),
      testRtmp: call<{ serverUrl: string }, RtmpProbeResult>(),
    },
  },
  savedRtmp: {
    domain: 'rtmp-saved',
    members: {
      list: call<undefined, SavedRtmpList>(),
      save: shapedCall<Parameters<typeof shapes.savedRtmpInput>, SavedRtmpRequest, SavedRtmpSaved>(
        shapes.savedRtmpInput,
      ),
      reveal: shapedCall<[id: string], string, Result<{ destination: SavedRtmpDestination }>>(shapes.savedRtmpId),
      remove: shapedCall(shapes.savedRtmpId),
      report: shapedCall(shapes.savedRtmpReport),
    },
  },
  clipboard: {
    domain: 'clipboard',
    members: {
      writeText: call<string, Result>(),
    },
  },
  logs: {
    domain: 'logs',
    members: {
      copy: call<readonly string[], logs.HandedOnLog>(),
      export: call<readonly string[], logs.HandedOnLog>(),
      folder: call<undefined, logs.SessionLogFolder>(),
      revealFolder: call<undefined, logs.RevealedLogFolder>(),
      list: call<undefined, logs.SessionLogList>(),
      event: shapedMessage(shapes.logEvent),
      append: message<string | readonly string[]>(),
      read: shapedCall<[name: string], { name: string }, logs.SavedSessionLog>(shapes.logName),
      exportBundle: shapedCall<[names?: readonly string[]], { names: readonly string[] }, logs.SavedLogBundle>(
        shapes.logNames,
      ),
    },
  },
  media: {
    domain: 'media',
    members: {
      chooseFile: openCall(),
      listLibrary: openCall(),
      fileExists: openCall(),
      relays: openCall(),
      createRemoteCameraSlot: openCall(),
      createObsRtmpRelay: openCall(),
      activateObsRtmpRelay: openCall(),
      revokeRemoteCameraSlot: openCall(),
      rememberFile: openCall('media:remember'),
      forgetFile: openCall('media:forget'),
      getThirdPartyRtmpStatus: openCall('media:third-party-rtmp-status'),
      regenerateObsRtmpRelayKey: openCall('media:regenerate-obs-rtmp-key'),
    },
  },
  production: {
    domain: 'production',
    members: {
      create: openCall(),
      end: openCall(),
      createInvite: openCall(),
      resolveInvite: openCall(),
      joinContribution: openCall(),
      heartbeatContribution: openCall(),
      disconnectContribution: openCall(),
      configureWebinar: openCall(),
      setParticipantWebinar: openCall(),
      lowerWebinarHands: openCall(),
      postVeroComments: openCall(),
      listWebinarChat: openCall(),
      sendWebinarChat: openCall(),
      listWebinarQuestions: openCall(),
      setWebinarQuestionStatus: openCall(),
      listWebinarReactions: openCall(),
      scheduleWebinar: openCall(),
      listScheduledWebinars: openCall(),
      updateWebinarSchedule: openCall(),
      listInvites: openCall(),
      revokeInvite: openCall(),
      setContributionAdmission: openCall(),
      setContributionTally: openCall(),
      setContributionControls: openCall(),
      revokeContribution: openCall(),
      listBackstageMessages: openCall(),
      sendBackstageMessage: openCall(),
      listContributions: openCall('production:contributions'),
      sendWebinarPictureSent: openCall('production:webinar-picture-sent'),
      setWebinarTalking: openCall('production:webinar-talking'),
      setHostMic: openCall('production:host-mic'),
      reactToWebinarMessage: openCall('production:react-webinar-message'),
      onJoinLink: event<string>(),
    },
  },
  platforms: {
    domain: 'platforms',
    members: {
      getAccounts: call<PlatformAccountsRequest, PlatformAccountsAnswer>(),
      connect: call<PlatformConnectRequest, PlatformConnectResult>(),
      logout: call<PlatformLogoutRequest, PlatformLogoutAnswer>(),
    },
  },
  telegram: {
    domain: 'telegram',
    members: {
      startPhone: call<{ token?: string; phone: string }, TelegramAnswer>('telegram:login-phone'),
      submitCode: call<{ token?: string; attemptId: string; code: string }, TelegramAnswer>('telegram:login-code'),
      submitPassword: call<{ token?: string; attemptId: string; password: string }, TelegramAnswer>(
        'telegram:login-password',
      ),
      cancel: call<{ token?: string; attemptId: string }, { ok: true } | TelegramRefusal>('telegram:login-cancel'),
    },
  },
  stream: {
    domain: 'stream',
    members: {
      start: openCall(),
      createWebrtcOwnerIngest: call<
        stream.OwnerIngestRequest,
        stream.WebrtcOwnerIngestSession | stream.OwnerIngestRefusal
      >(),
      approvePlaceholder: openCall(),
      updateDestinations: call<stream.DestinationSyncRequest, stream.DestinationSyncResult>(),
      getActiveVero: call<stream.ActiveVeroRequest, stream.ActiveVeroAnswer>('stream:get-active-live'),
      stop: call<undefined, Result<{ message: string }>>(),
      status: openCall(),
      startFrameClock: openCall(),
      stopFrameClock: openCall(),
      endPreviewInput: openCall(),
      endAudioInput: openCall(),
      postPublisherOffer: call<stream.PublisherSignal, stream.PublisherSignalResult>('stream:publisher-offer'),
      deletePublisherResource: call<stream.PublisherSignal, stream.PublisherSignalResult>('stream:publisher-delete'),
      endOwnedStream: call<stream.Signed & stream.NamedStream, stream.OwnedStreamEndResult>('stream:end-owned'),
      rememberVero: message<stream.VeroMemory | null>(),
      interruptedVero: call<undefined, stream.InterruptedVero | null>(),
      writePreviewChunk: openCall('stream:preview-chunk'),
      writePreviewChunkFast: acknowledged<unknown>('stream:preview-chunk-fast'),
      writeVideoChunk: openCall('stream:video-chunk'),
      writeVideoChunkFast: openCall('stream:video-chunk'),
      writeAudioChunk: openCall('stream:audio-chunk'),
      onSystemCpu: event<unknown>('perf:system-cpu'),
      onState: event<unknown>(),
      onLog: event<unknown>(),
      onMetrics: event<unknown>(),
      onFrameClock: event<unknown>(),
    },
  },
} as const satisfies Record<string, Namespace>;

/** What this kind of bridge can do, beside the methods that are present. */
export const desktopRuntime = {
  kind: 'desktop',
  capabilities: {
    desktopSourcePicker: true,
    nativeCapture: true,
    nativeFfmpeg: true,
    nativeFilePicker: true,
    localProjects: true,
    localRecording: true,
    snapshotExport: true,
    replayClipExport: true,
    programMonitorWindow: true,
    appUpdates: true,
    performanceProfiler: true,
    imageImport: true,
    watermarkEditing: true,
    socialSignIn: true,
    platformAccountConnection: true,
    remoteContributionInvites: true,
    remoteContributionJoin: true,
    thirdPartyRtmpIngest: true,
    veroChatPosting: true,
  },
} as const;

type Spaces = { [Space in keyof typeof mainWindowBridge]: OfferedNamespace<(typeof mainWindowBridge)[Space]> };

/**
 * `window.varnelo`. A member is there only when something serves it, so every namespace and member may be missing;
 * the Telegram sign-in stands inside `platforms`.
 */
export type VarNeloBridge = {
  [Space in Exclude<keyof Spaces, 'platforms' | 'telegram'>]?: Partial<Spaces[Space]>;
} & {
  platforms?: Partial<Spaces['platforms']> & { telegram?: Partial<Spaces['telegram']> };
  runtime?: { kind?: string; capabilities?: Record<string, boolean | undefined> };
};
