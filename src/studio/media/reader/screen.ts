/** A new viewer of a track gets no earlier frame, so a still frame is repeated, at first quickly. */
const FIRST_REPEAT_MS = 50;
const REPEAT_MS = 1000;

/** Writes a clip's frames into a generated track. */
export const openScreen = (frames: WritableStream<VideoFrame>) => {
  const writer = frames.getWriter();
  let last: VideoFrame | undefined;
  let repeating: ReturnType<typeof setTimeout> | undefined;

  const write = (frame: VideoFrame) => writer.write(frame).catch(() => frame.close());
  const repeatAfter = (ms: number) => {
    repeating = setTimeout(() => {
      if (last) write(last.clone());
      repeatAfter(Math.min(2 * ms, REPEAT_MS));
    }, ms);
  };

  return {
    show: (frame: VideoFrame) => {
      clearTimeout(repeating);
      last?.close();
      last = frame.clone();
      write(frame);
      repeatAfter(FIRST_REPEAT_MS);
    },
    close: () => {
      clearTimeout(repeating);
      last?.close();
      last = undefined;
      writer.close().catch(() => {});
    },
  };
};
export type Screen = ReturnType<typeof openScreen>;
