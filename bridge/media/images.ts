import { call, type Result } from '../declaration';

/** A picture of the Studio's image library: a copy that stays when the picked file is moved. */
export type LibraryImage = {
  name: string;
  /** Of the copy. */
  filePath: string;
  bytes: number;
  createdAt: string;
};

/** The page loads the copy itself: a picture of some megabytes that crosses as text would hold it up. */
export type ChosenImage = { fileName: string; filePath: string };
/** `base64` is the whole picture as a data address. */
export type ReadImage = { fileName: string; base64: string };

/** A table of colours, or a picture. */
export type FilterFileKind = 'lut' | 'image';

export const assets = {
  domain: 'assets',
  members: {
    chooseImage: call<undefined, Result<ChosenImage>>(),
    listImages: call<undefined, Result<{ images: LibraryImage[] }>>(),
    readImage: call<{ filePath: string }, Result<ReadImage>>(),
    deleteImage: call<{ filePath: string }>(),
    /** A copy of the picked file, for the filter that needs it. */
    chooseFilterFile: call<{ kind: FilterFileKind }, Result<{ filePath: string }>>(),
  },
};
