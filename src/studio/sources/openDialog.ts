import type { MediaKind } from '../../../bridge/media/media';
import type { SourceBox, TextSource } from '../composition';
import type { FilteredSource } from '../scenes';
import type { WebOverlaySettings } from '../webOverlays';

export type TextEditing = {
  kind: 'text';
  id: string;
  /** The text was added for this dialog, and is removed again if the operator discards it. */
  isProvisional: boolean;
  /** The text before it was edited. */
  snapshot: Pick<TextSource, 'name' | 'content' | 'style'>;
  isAskingToDiscard: boolean;
};

/** Dialogs without any details. */
export type SourceDialogKind = 'add' | 'camera' | 'audio-source' | 'daw-audio' | 'image' | 'web-library' | 'rtmp';

/** The image library, opened for a layer that has lost its picture. */
export type ImageChoice = { kind: 'image'; layerId: string };

/** The list of DAWs, opened to choose one for this channel. */
export type DawChoice = { kind: 'daw-audio'; channel: string; suggested: string | null };

/** A file to be added as a clip, with the settings that it had when it was last used. */
export type NewMedia = {
  kind: MediaKind;
  filePath: string;
  settings?: object;
  crop?: SourceBox['crop'];
  box?: SourceBox;
};
export type MediaEditing = { kind: 'media'; id: string };
export type WebOverlayDraft = Omit<WebOverlaySettings, 'name'>;
/** An empty id means a new overlay. */
export type WebOverlayEditing = { kind: 'web-overlay'; id: string; draft?: WebOverlayDraft };

/** One dialog at a time: a new one replaces the one that led to it. */
export type OpenSourceDialog =
  | { kind: SourceDialogKind }
  | ImageChoice
  | DawChoice
  | { kind: 'filters'; target: FilteredSource }
  | TextEditing
  | { kind: 'media-library'; mediaKind: MediaKind }
  | { kind: 'new-media'; file: NewMedia }
  | MediaEditing
  | WebOverlayEditing
  | { kind: 'refresh-web-overlay'; id: string }
  | null;
