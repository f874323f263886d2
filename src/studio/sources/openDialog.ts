import type { MediaKind } from '../../../bridge/media/media';
import type { SourceBox, TextSource } from '../composition';
import type { FilteredSource } from '../scenes';
import type { WebOverlaySettings } from '../webOverlays';

export type TextEditing = {
  kind: 'text';
  id: string;
  /** Added for this dialog: it stays only when the operator wants it. */
  isProvisional: boolean;
  /** The text as the dialog found it. */
  snapshot: Pick<TextSource, 'name' | 'content' | 'style'>;
  isAskingToDiscard: boolean;
};

/** Dialogs that need to know nothing but that they are open. */
export type SourceDialogKind = 'add' | 'camera' | 'audio-source' | 'daw-audio' | 'image' | 'web-library' | 'rtmp';

/** The library, opened for a layer that has lost its picture. */
export type ImageChoice = { kind: 'image'; layerId: string };

/** The DAWs, opened for a channel that one of them is to feed. */
export type DawChoice = { kind: 'daw-audio'; channel: string; suggested: string | null };

/** A file that is to become a clip, as it was set up when it was used last. */
export type NewMedia = {
  kind: MediaKind;
  filePath: string;
  settings?: object | undefined;
  crop?: SourceBox['crop'];
  box?: SourceBox | undefined;
};
export type MediaEditing = { kind: 'media'; id: string };
export type WebOverlayDraft = Omit<WebOverlaySettings, 'name'>;
/** Without an id it is a new one. */
export type WebOverlayEditing = { kind: 'web-overlay'; id: string; draft?: WebOverlayDraft | undefined };

/** One at a time: a dialog that opens takes the place of the one that led to it. */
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
