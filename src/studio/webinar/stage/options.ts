/*
 * Lists the layouts, the ways to show a screen and the stage switches, each as an id with its
 * label, and tells why a choice does not apply right now. The two functions at the end return the
 * reason as text, so an empty text stands for a choice that is possible.
 */
import type { ShareView, StageLayout, StageToggles } from '../settings';

type Choice<Id> = { id: Id; label: string };

export const STAGE_LAYOUTS: readonly Choice<StageLayout>[] = [
  { id: 'gallery', label: 'Gallery' },
  { id: 'speaker', label: 'Speaker' },
  { id: 'side-by-side', label: 'Side by side' },
];
/**
 * The list decides the type here: an id missing from `STAGE_LAYOUTS` would be narrowed to
 * `ShareView` when this returns false.
 */
export const isLayout = (look: StageLayout | ShareView): look is StageLayout =>
  STAGE_LAYOUTS.some(({ id }) => id === look);

export const SHARE_VIEWS: readonly Choice<ShareView>[] = [
  { id: 'screen-only', label: 'Screen only' },
  { id: 'screen-you', label: 'Screen + just you' },
  { id: 'screen-under', label: 'Screen + people' },
];
export const STAGE_TOGGLES: readonly Choice<keyof StageToggles>[] = [
  { id: 'autoFollowSpeaker', label: 'Auto-follow active speaker' },
  { id: 'showNames', label: 'Show names on cameras' },
  { id: 'camerasOnly', label: 'Show only people with a camera on' },
];

/** Why a layout is not possible with this number of people; an empty text if it is. */
export const whyNoLayout = (layout: StageLayout, peopleCount: number): string =>
  layout === 'speaker' || peopleCount >= 2 ? '' : 'Needs two people on stage';

/** The same for the ways to show a screen. */
export const whyNoShareView = (view: ShareView, peopleCount: number, isScreenShared: boolean): string => {
  // Checked first, so without a shared screen even 'screen-only' gets this reason, however many
  // people there are.
  if (!isScreenShared) return 'Applies when a screen is shared';
  // One person is enough beside a screen, whereas a layout other than 'speaker' needs two.
  return view === 'screen-only' || peopleCount >= 1 ? '' : 'Needs somebody on stage with the screen';
};
