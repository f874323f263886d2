/*
 * One table lists the operator tools that open over the workspace, in a window of their own, or
 * both. A row says what is shown (`content`, or a dock `panel`) and where (`float`, `window`),
 * together with the menu texts. The float and window lists are filtered from the table once, when
 * the module loads, and the lookups by id search those lists. `useSurfaceOpener` joins the float
 * lookup to the `openSurface` action of the Studio UI. Float ids and window ids are separate: the
 * mixer is 'operations-audio-mixer' as a float and 'audio-mixer' as a window.
 */
import {
  Activity,
  ChartColumn,
  CircleDot,
  Clapperboard,
  Layers,
  ListChecks,
  MessagesSquare,
  MicOff,
  MonitorPlay,
  MonitorUp,
  Radio,
  RadioTower,
  RefreshCw,
  ScrollText,
  Server,
  SlidersVertical,
  Users,
  Video,
} from 'lucide-react';
import type { ComponentType, CSSProperties } from 'react';
import type { StudioCapabilities } from '../../../config/studioCapabilities';
import type { IconDrawing } from '../../../ui';
import { BroadcastRecovery, StreamHealth } from '../../broadcast';
import { CommunityChat } from '../../chat';
import { Statistics } from '../../destinations';
import { GuestRoom } from '../../guests';
import { EventLog } from '../../logs';
import { Clips, Recording } from '../../recording';
import { isBroadcasting, type StudioState } from '../../runtime';
import { type OperatorSurfaceId, useStudioUi } from '../../selection';
import { ChannelEffects, isMicrophoneLost, MICROPHONE_CHANNEL, MicrophoneRecovery } from '../../sound';
import { AdvancedOutputs } from '../../sources';
import { PresenterScreen } from '../../teleprompter';
import type { PanelId } from '../layout/panels';
import type { DetachableSurface } from '../layout/surfaces';
import { PreviewMonitor, VeroMonitor } from '../windows/MonitorSurface';
import { OutputSurface, VeroControlsSurface } from '../windows/OutputSurfaces';
import { AlertBox } from './AlertBox';
import { AudioPanel, FullMixerSurface } from './audioSurfaces';
import { DestinationsMonitorSurface, ReadyCheckSurface } from './broadcastSurfaces';

/** An entry in the scene menu. */
type FloatMenu = {
  /**
   * May differ from the title of the opened tool: "Ready check" opens "Broadcast preflight".
   */
  label: string;
  icon: IconDrawing;
  /**
   * A fixed text that does not follow the state. "Active" fits the recovery tool because
   * `isOffered` lists it only while there is something to recover.
   */
  tag?: string;
  /** Listed under "Workflows". */
  isWorkflow?: true;
  /** Whether it is listed now. An open tool stays open. */
  isOffered?: (given: { state: StudioState; capabilities: StudioCapabilities }) => boolean;
};

/** Opens over the workspace, one at a time. */
export type FloatPlace = {
  /**
   * Has to be unique among the float rows, because `floatOf` returns the first match and a second
   * row with the same id could not be reached.
   */
  id: OperatorSurfaceId;
  title: string;
  /** If the usual size does not fit. */
  size?: Pick<CSSProperties, 'width' | 'height'>;
  /**
   * Without it the tool has no entry in the scene menu and has to be opened by its id, as with
   * 'audio-panel', 'extended-alert-box' and 'extended-audio-dsp'.
   */
  menu?: FloatMenu;
};

/** As high as possible: a longer fader can be set more precisely. */
const FOR_FADERS = { height: '80vh' };

/**
 * Plain numbers, unlike the `size` of a float, which takes CSS such as '80vh' or 'min(880px, 100vw
 * - 48px)'.
 */
type Size = { width: number; height: number };

/** Opens in a window of its own, on any display. */
export type WindowPlace = {
  /**
   * Has to be unique among the window rows, since `windowOf` returns the first match. It can
   * differ from the panel id, so do not derive one from the other: the panel 'chat' has the window
   * 'community-chat'.
   */
  id: DetachableSurface;
  /** The title that the desktop shows. */
  title: string;
  /**
   * Rows keep this at or above `minimumSize` in both directions; the types do not check it.
   */
  size: Size;
  minimumSize: Size;
  /**
   * "presenter": for windows that others look at. The bar has the title, "Fit", "Full" and "Close", in full screen,
   * too.
   */
  bar?: 'presenter';
  /** The card in "Monitors & detached panels". */
  menu: { title: string; detail: string; kind: 'monitor' | 'panel'; icon: IconDrawing };
};

/**
 * A tool for the operator besides the panels of the dock. Its content has no heading, since the bar above has the
 * title. `SurfaceControls` adds controls to that bar.
 */
type ContentRow = { content: ComponentType; float?: FloatPlace; window?: WindowPlace };
/** A panel of the dock in a window of its own. */
type PanelRow = {
  /**
   * Stands in place of `content`: the row names a dock panel instead of bringing a component, so
   * code that draws a row has to handle both cases.
   */
  panel: PanelId;
  /** Replaces the panel during a broadcast. */
  onAir?: ComponentType;
  /**
   * Declared although it has no value: it lets `row.float` be read on any `SurfaceRow` without
   * narrowing first, and it makes the compiler refuse a panel row with a float.
   */
  float?: undefined;
  /**
   * Required here, unlike in `ContentRow`, because a window is the one place that a panel row can
   * have.
   */
  window: WindowPlace;
};
/**
 * Tell the two apart by `panel` or `content`. The compiler accepts a content row with neither
 * `float` nor `window`, but such a row would end up in neither list and could not be found by an
 * id.
 */
export type SurfaceRow = ContentRow | PanelRow;
/**
 * Built on `ContentRow` alone, so code that draws a float can read `content` without a check.
 */
export type FloatRow = ContentRow & { float: FloatPlace };
/**
 * Can be either kind of row: the 'scenes' window shows a panel, the 'preview' window a component.
 */
export type WindowRow = SurfaceRow & { window: WindowPlace };

/** In the order of the menus. A tool without a row is not offered. */
export const surfaceTable: readonly SurfaceRow[] = [
  {
    content: PreviewMonitor,
    window: {
      id: 'preview',
      title: 'VarNelo Preview Monitor',
      size: { width: 960, height: 578 },
      minimumSize: { width: 420, height: 260 },
      menu: {
        title: 'Preview monitor',
        detail: 'Clean Preview bus for a director or confidence monitor.',
        kind: 'monitor',
        icon: MonitorPlay,
      },
    },
  },
  {
    content: VeroMonitor,
    window: {
      id: 'program',
      title: 'VarNelo Vero Monitor',
      size: { width: 960, height: 578 },
      minimumSize: { width: 420, height: 260 },
      menu: {
        title: 'Vero monitor',
        detail: 'The exact Vero output, suitable for fullscreen.',
        kind: 'monitor',
        icon: MonitorUp,
      },
    },
  },
  {
    panel: 'sources',
    window: {
      id: 'sources',
      title: 'VarNelo Sources',
      size: { width: 560, height: 720 },
      minimumSize: { width: 380, height: 420 },
      menu: {
        title: 'Sources',
        detail: 'Scene sources with synchronized visibility controls.',
        kind: 'panel',
        icon: Layers,
      },
    },
  },
  {
    panel: 'scenes',
    window: {
      id: 'scenes',
      title: 'VarNelo Scenes',
      size: { width: 520, height: 700 },
      minimumSize: { width: 360, height: 400 },
      menu: {
        title: 'Scenes',
        detail: 'Select or create production scenes from a separate window.',
        kind: 'panel',
        icon: Clapperboard,
      },
    },
  },
  {
    content: OutputSurface,
    window: {
      id: 'output',
      title: 'VarNelo Output',
      size: { width: 620, height: 620 },
      minimumSize: { width: 420, height: 340 },
      menu: {
        title: 'Output',
        detail: 'Vero route, video format, audio format and encoder.',
        kind: 'panel',
        icon: Video,
      },
    },
  },
  {
    content: VeroControlsSurface,
    window: {
      id: 'vero-controls',
      title: 'VarNelo Vero Controls',
      size: { width: 560, height: 520 },
      minimumSize: { width: 400, height: 340 },
      menu: {
        title: 'Vero controls',
        detail: 'Go live, or end your broadcast.',
        kind: 'panel',
        icon: RadioTower,
      },
    },
  },
  {
    content: ReadyCheckSurface,
    float: {
      id: 'broadcast-preflight',
      title: 'Broadcast preflight',
      menu: { label: 'Ready check', icon: ListChecks, isOffered: ({ state }) => !isBroadcasting(state) },
    },
  },
  {
    content: DestinationsMonitorSurface,
    float: {
      id: 'broadcast-live-monitor',
      title: 'Vero destinations',
      menu: { label: 'Vero destinations', icon: Radio, isOffered: ({ state }) => isBroadcasting(state) },
    },
  },
  {
    content: FullMixerSurface,
    float: {
      id: 'operations-audio-mixer',
      title: 'Full mixer',
      size: FOR_FADERS,
      menu: { label: 'Full mixer', icon: SlidersVertical },
    },
    window: {
      id: 'audio-mixer',
      title: 'VarNelo Audio Mixer',
      size: { width: 900, height: 600 },
      minimumSize: { width: 720, height: 480 },
      menu: {
        title: 'Audio mixer',
        detail: 'Channel levels, mute and monitoring controls.',
        kind: 'panel',
        icon: SlidersVertical,
      },
    },
  },
  { content: AudioPanel, float: { id: 'audio-panel', title: 'Audio', size: FOR_FADERS } },
  {
    content: MicrophoneRecovery,
    float: {
      id: 'operations-audio-recovery',
      title: 'Audio device recovery',
      menu: {
        label: 'Audio device recovery',
        icon: MicOff,
        // Looks at the microphone channel alone, so a problem on another channel does not list
        // this tool. The entry goes away once the microphone is no longer lost.
        isOffered: ({ state }) => isMicrophoneLost(state.channels[MICROPHONE_CHANNEL]),
      },
    },
  },
  {
    content: CommunityChat,
    float: {
      id: 'operations-chat',
      title: 'Community chat',
      menu: { label: 'Community chat', icon: MessagesSquare, isOffered: ({ state }) => state.isVero },
    },
  },
  {
    panel: 'chat',
    window: {
      id: 'community-chat',
      title: 'VarNelo Community Chat',
      size: { width: 520, height: 760 },
      minimumSize: { width: 360, height: 420 },
      menu: {
        title: 'Community chat',
        detail: 'Unified live chat and reply controls.',
        kind: 'panel',
        icon: MessagesSquare,
      },
    },
  },
  {
    panel: 'destinations',
    onAir: DestinationsMonitorSurface,
    window: {
      id: 'vero-destinations',
      title: 'VarNelo Vero Destinations',
      size: { width: 1040, height: 720 },
      minimumSize: { width: 680, height: 460 },
      menu: {
        title: 'Vero destinations',
        detail: 'Destination state and safe live-change controls.',
        kind: 'panel',
        icon: Radio,
      },
    },
  },
  {
    content: StreamHealth,
    float: {
      id: 'operations-health',
      title: 'Stream health',
      menu: { label: 'Stream health', icon: Activity, isOffered: ({ state }) => state.isVero },
    },
    window: {
      id: 'stream-health',
      title: 'VarNelo Stream Health',
      size: { width: 940, height: 680 },
      minimumSize: { width: 620, height: 420 },
      menu: {
        title: 'Stream health',
        detail: 'Bitrate, network and dropped-frame diagnostics.',
        kind: 'panel',
        icon: Activity,
      },
    },
  },
  {
    content: Statistics,
    float: {
      id: 'operations-statistics',
      title: 'Stream statistics',
      menu: { label: 'Statistics', icon: ChartColumn, isOffered: ({ state }) => state.isVero },
    },
    window: {
      id: 'statistics',
      title: 'VarNelo Statistics',
      size: { width: 1060, height: 720 },
      minimumSize: { width: 680, height: 440 },
      menu: {
        title: 'Vero statistics',
        detail: 'Viewers, messages, reactions and session peaks.',
        kind: 'panel',
        icon: ChartColumn,
      },
    },
  },
  {
    content: EventLog,
    float: {
      id: 'operations-logs',
      title: 'Event log',
      menu: { label: 'Event log', icon: ScrollText, isOffered: ({ state }) => state.isVero },
    },
    window: {
      id: 'event-log',
      title: 'VarNelo Event Log',
      size: { width: 1080, height: 720 },
      minimumSize: { width: 680, height: 440 },
      menu: {
        title: 'Event log',
        detail: 'A dedicated operator log for troubleshooting.',
        kind: 'panel',
        icon: ScrollText,
      },
    },
  },
  {
    content: BroadcastRecovery,
    float: {
      id: 'broadcast-recovery',
      title: 'Destination recovery',
      menu: {
        label: 'Destination recovery',
        icon: RefreshCw,
        tag: 'Active',
        // Either one is enough. The entry disappears only when both are null, so clearing the
        // banner while `veroFailure` is still set keeps the tool within reach.
        isOffered: ({ state }) => state.recoveryBanner !== null || state.veroFailure !== null,
      },
    },
  },
  {
    content: Recording,
    float: {
      id: 'extended-recording',
      title: 'Recording',
      menu: {
        label: 'Recording',
        icon: CircleDot,
        tag: 'Available',
        isWorkflow: true,
        // Depends on what this Studio can do and not on the state, so starting or ending a
        // broadcast does not change the entry.
        isOffered: ({ capabilities }) => capabilities.localRecording,
      },
    },
  },
  {
    content: Clips,
    float: {
      id: 'extended-clips',
      title: 'Clips',
      menu: {
        label: 'Clips',
        icon: Clapperboard,
        tag: 'Available',
        isWorkflow: true,
        // A capability of its own, separate from `localRecording`: one of the two entries can be
        // listed without the other.
        isOffered: ({ capabilities }) => capabilities.replayClipExport,
      },
    },
  },
  {
    content: AdvancedOutputs,
    float: {
      id: 'extended-advanced-outputs',
      title: 'Advanced outputs',
      size: { width: 'min(880px, 100vw - 48px)' },
      menu: { label: 'Advanced outputs', icon: Server, tag: 'Available', isWorkflow: true },
    },
  },
  {
    content: GuestRoom,
    float: {
      id: 'extended-guest-room',
      title: 'Guest room',
      size: { width: 'min(1080px, 100vw - 48px)', height: 'min(720px, 100vh - 96px)' },
      menu: {
        label: 'Guest room',
        icon: Users,
        tag: 'Available',
        isWorkflow: true,
        // Applies to the entry in the scene menu only. The `window` of this row has no such
        // condition, because `isOffered` exists only in the menu of a float.
        isOffered: ({ capabilities }) => capabilities.remoteContributionInvites,
      },
    },
    window: {
      id: 'guest-room',
      title: 'VarNelo Guest Room',
      size: { width: 1220, height: 780 },
      minimumSize: { width: 760, height: 520 },
      menu: {
        title: 'Guest room',
        detail: 'Waiting guests, backstage chat, admission and tally.',
        kind: 'panel',
        icon: Users,
      },
    },
  },
  { content: AlertBox, float: { id: 'extended-alert-box', title: 'Alert Box' } },
  { content: ChannelEffects, float: { id: 'extended-audio-dsp', title: 'Channel effects' } },
  {
    content: PresenterScreen,
    window: {
      id: 'teleprompter',
      title: 'VarNelo Teleprompter',
      size: { width: 1080, height: 640 },
      minimumSize: { width: 480, height: 320 },
      bar: 'presenter',
      menu: {
        title: 'Teleprompter',
        detail: 'The script alone, for a presenter screen on another display.',
        kind: 'monitor',
        icon: ScrollText,
      },
    },
  },
];

/**
 * The type guard tells the compiler that `float` is present, which `floatOf` relies on to read
 * `float.id`. Filtering keeps the order of the table, and so the order of the menus.
 */
export const floatRows = surfaceTable.filter((row): row is FloatRow => row.float !== undefined);
/**
 * Undefined if no row has a float with this id. `isOffered` is not asked, so a tool that the menu
 * leaves out at the moment is still found.
 */
export const floatOf = (id: OperatorSurfaceId): FloatRow | undefined => floatRows.find(({ float }) => float.id === id);

/**
 * A tool with both places, such as the event log, is in this list and in `floatRows`, as the same
 * row object.
 */
export const windowRows = surfaceTable.filter((row): row is WindowRow => row.window !== undefined);
/**
 * Accepts any text or null, so that a name can be passed in unchecked; null and unknown names give
 * undefined. 'audio-mixer' finds the mixer, while its float id 'operations-audio-mixer' finds
 * nothing here.
 */
export const windowOf = (surface: string | null): WindowRow | undefined =>
  windowRows.find(({ window }) => window.id === surface);

/**
 * Always gives a text: a null or unknown surface gets the general title instead of an empty one.
 */
export const titleOfWindow = (surface: string | null): string =>
  windowOf(surface)?.window.title ?? 'VarNelo Studio Window';

/** Returns a function that opens a tool; undefined if this Studio does not have it. */
export const useSurfaceOpener = (id: OperatorSurfaceId): (() => void) | undefined => {
  // Called before the lookup and without a condition, since React needs the same hooks in the same
  // order on every render, even if the id has no row.
  const { openSurface } = useStudioUi();
  // Only the row in the table counts here, not `isOffered`. The function is a new one on each
  // render, so an effect or memo that depends on it would run again each time.
  return floatOf(id) && (() => openSurface(id));
};
