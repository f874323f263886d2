import { call, type Result } from '../declaration';

/** A picture in the Studio's image library. It is a copy, so it stays when the original file is moved. */
export type LibraryImage = {
  name: string;
  /** The path of the copy. */
  filePath: string;
  bytes: number;
  createdAt: string;
};

/** The page loads the copy itself. A picture of several megabytes, sent as text, would block it. */
export type ChosenImage = { fileName: string; filePath: string };
/** `refused` has a line for each reason why others could not be added, with their names. */
export type AddedImages = { images: ChosenImage[]; refused: string[] };
/** `base64` is the whole picture as a data URL. */
export type ReadImage = { fileName: string; base64: string };

/** A LUT, or a picture. */
export type FilterFileKind = 'lut' | 'image';

export const assets = {
  domain: 'assets',
  members: {
    /** Several may be chosen. */
    chooseImage: call<undefined, Result<AddedImages>>(),
    listImages: call<undefined, Result<{ images: LibraryImage[] }>>(),
    readImage: call<{ filePath: string }, Result<ReadImage>>(),
    deleteImage: call<{ filePath: string }>(),
    /** Copies the chosen file for the filter that needs it. */
    chooseFilterFile: call<{ kind: FilterFileKind }, Result<{ filePath: string }>>(),
  },
};
