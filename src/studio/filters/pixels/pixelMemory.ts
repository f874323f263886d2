import compiled from './pixels.assembly.ts?wasm';

/** What `pixels.assembly.ts` exports. */
type Kernel = Record<
  | 'keyOut'
  | 'mapColours'
  | 'sharpen'
  | 'gradeColours'
  | 'coverPixels'
  | 'blendPixels'
  | 'placePerson'
  | 'shrinkRoom'
  | 'spreadRoom'
  | 'placeRoom',
  (...given: number[]) => void
>;

/** Where a pass finds its pictures in the memory. At `extra` are the data of the pass, followed by its workspace. */
export type Places = {
  kernel: Kernel;
  memory: WebAssembly.Memory;
  from: number;
  to: number;
  extra: number;
  width: number;
  height: number;
  /** The number of pixels, rounded up to a multiple of four: the kernel takes four at a time. */
  pixels: number;
};

export type Pass = {
  /** The kernel's input besides the picture. It is copied once, and again only after another pass has replaced it. */
  data: Uint8Array<ArrayBuffer>;
  /** Bytes that the pass needs after its data. */
  workspace?: number;
  run: (places: Places) => void;
};

const PAGE_BYTES = 65536;
/** The kernel reads a little beyond the ends of a picture. */
const SPARE_BYTES = 256;

let module: WebAssembly.Module | undefined;

/** Memory for pictures of one size. Passes run in it one after the other, without a copy in between. */
export const openPixelMemory = (width: number, height: number) => {
  const pictureBytes = Math.ceil((width * height * 4) / 16) * 16 + SPARE_BYTES;
  const addressOf = (picture: number) => 1024 + picture * pictureBytes;
  const source = addressOf(0);
  const front = addressOf(1);
  const back = addressOf(2);
  const extra = addressOf(3);
  const memory = new WebAssembly.Memory({ initial: Math.ceil(extra / PAGE_BYTES) + 1 });
  module ??= new WebAssembly.Module(compiled);
  const kernel = new WebAssembly.Instance(module, { env: { memory } }).exports as unknown as Kernel;
  let held: Uint8Array | undefined;

  const provide = ({ data, workspace = 0 }: Pass) => {
    const missing = extra + data.length + workspace + SPARE_BYTES - memory.buffer.byteLength;
    if (missing > 0) memory.grow(Math.ceil(missing / PAGE_BYTES));
    if (held === data) return;
    new Uint8Array(memory.buffer, extra, data.length).set(data);
    held = data;
  };

  return {
    load: (pixels: Uint8ClampedArray) => new Uint8Array(memory.buffer, source, pixels.length).set(pixels),
    /** The loaded picture after the passes. It is valid until the next call. A pass that fails is left out. */
    run: (passes: readonly { pass: Pass; onFailed: (error: unknown) => void }[]): ImageData => {
      const shape = { width, height, pixels: Math.ceil((width * height) / 4) * 4 };
      let from = source;
      for (const { pass, onFailed } of passes) {
        const to = from === front ? back : front;
        try {
          provide(pass);
          pass.run({ ...shape, kernel, memory, from, to, extra });
          from = to;
        } catch (error) {
          onFailed(error);
        }
      }
      return new ImageData(new Uint8ClampedArray(memory.buffer, from, width * height * 4), width, height);
    },
  };
};
export type PixelMemory = ReturnType<typeof openPixelMemory>;
