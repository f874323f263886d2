import { CircleDot, Clapperboard, SlidersVertical } from 'lucide-react';
import type { ComponentType, CSSProperties } from 'react';
import type { StudioCapabilities } from '../../../config/studioCapabilities';
import type { IconDrawing } from '../../../ui';
import { Clips, Recording } from '../../recording';
import type { StudioState } from '../../runtime';
import type { DetachableSurface, OperatorSurfaceId } from '../layout/surfaces';
import { AudioPanel, FullMixerSurface } from './audioSurfaces';
import { useStudioUi } from './workspaceUi';

/** An entry in the menu of the production's scenes. */
type FloatMenu = {
  label: string;
  icon: IconDrawing;
  tag?: string;
  /** Stands under "Workflows". */
  isWorkflow?: true;
  /** When it is listed. What is open stays open when this ends. */
  isOffered?: (given: { state: StudioState; capabilities: StudioCapabilities }) => boolean;
};

/** Over the workspace, one at a time. */
export type FloatPlace = {
  id: OperatorSurfaceId;
  title: string;
  /** Where the usual one does not do. */
  size?: Pick<CSSProperties, 'width' | 'height'> | undefined;
  menu?: FloatMenu;
};

type Size = { width: number; height: number };

/** In a window of its own, on any display. */
export type WindowPlace = {
  id: DetachableSurface;
  /** Of the window, as the desktop shows it. */
  title: string;
  size: Size;
  minimumSize: Size;
  /** Its card in "Monitors & detached panels". */
  menu: { title: string; detail: string; kind: 'monitor' | 'panel'; icon: IconDrawing };
};

/**
 * Something that an operator works with beside the panels of the dock. Its content is a plain region without a heading,
 * since the bar above it has its title; `SurfaceControls` puts controls into that bar.
 */
export type SurfaceRow = { content: ComponentType; float?: FloatPlace; window?: WindowPlace };
export type FloatRow = SurfaceRow & { float: FloatPlace };
export type WindowRow = SurfaceRow & { window: WindowPlace };

/** In the order of the menu. What has no row here is offered nowhere. */
export const surfaceTable: readonly SurfaceRow[] = [
  {
    content: FullMixerSurface,
    float: {
      id: 'operations-audio-mixer',
      title: 'Full mixer',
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
  { content: AudioPanel, float: { id: 'audio-panel', title: 'Audio' } },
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
        isOffered: ({ capabilities }) => capabilities.replayClipExport,
      },
    },
  },
];

export const floatRows = surfaceTable.filter((row): row is FloatRow => row.float !== undefined);
export const floatOf = (id: OperatorSurfaceId): FloatRow | undefined => floatRows.find(({ float }) => float.id === id);

export const windowRows = surfaceTable.filter((row): row is WindowRow => row.window !== undefined);
export const windowOf = (surface: string | null): WindowRow | undefined =>
  windowRows.find(({ window }) => window.id === surface);

/** For a button that leads to a surface; nothing while this Studio has no such surface. */
export const useSurfaceOpener = (id: OperatorSurfaceId): (() => void) | undefined => {
  const { openSurface } = useStudioUi();
  return floatOf(id) && (() => openSurface(id));
};
