/** The calls of the X client library that the shell uses. */
declare module 'x11' {
  type Answer<Value> = (error: Error | null, value: Value) => void;

  // One shape serves all events, but a field only has meaning for the events that carry it: parent
  // for CreateNotify, atom for PropertyNotify, width and height for ConfigureNotify.
  export type XEvent = {
    name: string;
    wid: number;
    /** For a change: the window that has changed. `wid` is the window that reports it. */
    wid1: number;
    parent: number;
    atom: number;
    width: number;
    height: number;
    overrideRedirect: boolean | number;
  };
  // The format is the number of bits per item, while data holds raw bytes. A list of atoms has
  // format 32, so it is read in steps of four bytes.
  export type Property = { type: number; format: number; data: Buffer };
  // A position is left out here. The server gives it relative to the parent, which may be a window
  // manager's frame, so the place on the desktop comes from TranslateCoordinates.
  export type Geometry = { width: number; height: number; borderWidth: number };
  export type PointerPlace = { child: number; rootX: number; rootY: number; childX: number; childY: number };
  type Part = [x: number, y: number, width: number, height: number];

  export type XClient = {
    atoms: Record<string, number>;
    /**
     * The client picks the number itself, without asking the server. It names nothing until a
     * creating request such as CreateWindow uses it.
     */
    AllocID: () => number;
    CreateWindow: (...given: unknown[]) => void;
    /**
     * An eventMask replaces the one this connection had set on the window, so pass all wanted
     * masks together.
     */
    ChangeWindowAttributes: (window: number, values: { eventMask?: number; backgroundPixel?: number }) => void;
    ConfigureWindow: (window: number, values: { x?: number; y?: number; width?: number; height?: number }) => void;
    /**
     * The position is relative to the new parent.
     */
    ReparentWindow: (window: number, parent: number, x: number, y: number) => void;
    MapWindow: (window: number) => void;
    InternAtom: (onlyIfExists: boolean, name: string, answer: Answer<number>) => void;
    /**
     * Mode 0 replaces the old value. The data must match the format: nativeWindows.ts passes a
     * Buffer for 8 and a list of numbers for 32.
     */
    ChangeProperty: (
      mode: 0,
      window: number,
      name: number,
      type: number,
      format: 8 | 16 | 32,
      data: Buffer | number[],
    ) => void;
    /**
     * Both offset and length count words of four bytes, whatever the format: a length of 32
     * returns at most 128 bytes.
     */
    GetProperty: (
      remove: 0,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      answer: Answer<Property>,
    ) => void;
    GetGeometry: (drawable: number, answer: Answer<Geometry>) => void;
    /** Converts a position in one window to a position in another. */
    TranslateCoordinates: (
      ...given: [source: number, target: number, x: number, y: number, Answer<{ destX: number; destY: number }>]
    ) => void;
    /**
     * A mapState of 0 is unmapped, 1 is mapped inside an unmapped parent, and 2 is viewable.
     */
    GetWindowAttributes: (window: number, answer: Answer<{ mapState: number }>) => void;
    QueryTree: (window: number, answer: Answer<{ parent: number }>) => void;
    /**
     * The child is 0 when the pointer is over none of the window's children.
     */
    QueryPointer: (window: number, answer: Answer<PointerPlace>) => void;
    GetImage: (
      ...given: [format: number, drawable: number, ...Part, planes: number, Answer<{ depth: number; data: Buffer }>]
    ) => void;
    FreePixmap: (pixmap: number) => void;
    SendEvent: (window: number, propagate: boolean, mask: number, event: Buffer) => void;
    /**
     * Answers with the extension's own calls, or with an error if the server does not have it.
     */
    require: <Extension>(name: string, answer: Answer<Extension>) => void;
    terminate: () => void;
    on: {
      (name: 'event', listener: (event: XEvent) => void): void;
      (name: 'error' | 'end', listener: (error: Error) => void): void;
    };
  };
  export type Display = { client: XClient; screen: { root: number; pixel_width: number; pixel_height: number }[] };

  export type RandR = {
    /**
     * Comes before the other RandR calls, because the server adapts to the version that the client
     * announces.
     */
    QueryVersion: (major: number, minor: number, answer: Answer<unknown>) => void;
    SelectInput: (window: number, mask: number) => void;
    GetScreenResourcesCurrent: (window: number, answer: Answer<{ outputs: number[] }>) => void;
    /**
     * A crtc of 0 means that the output shows nothing, so it has no bounds to ask for.
     */
    GetOutputInfo: (
      output: number,
      time: number,
      answer: Answer<{ crtc: number; connection: number; name: string }>,
    ) => void;
    GetOutputProperty: (
      output: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      remove: boolean,
      pending: boolean,
      answer: Answer<Pick<Property, 'data'>>,
    ) => void;
    /** 0 when there is no primary display. */
    GetOutputPrimary: (window: number, answer: Answer<number>) => void;
    GetCrtcInfo: (
      crtc: number,
      time: number,
      answer: Answer<{ x: number; y: number; width: number; height: number }>,
    ) => void;
  };
  export type Resources = {
    /**
     * The mask selects which kind of id is wanted. With the mask for a local process, the first
     * number in value is the process id.
     */
    QueryClientIds: (asked: { client: number; mask: number }[], answer: Answer<{ value: number[] }[]>) => void;
  };
  export type Composite = {
    RedirectWindow: (window: number, update: number) => void;
    /**
     * The pixmap number comes from AllocID. The name stays with the contents the window had at
     * that size, so a resized window needs a new one, and FreePixmap releases the old.
     */
    NameWindowPixmap: (window: number, pixmap: number) => void;
  };
  export type Damage = {
    Create: (damage: number, drawable: number, reportLevel: number) => void;
    /**
     * Removes the repaired region from the recorded damage and stores what was removed in the
     * taken region; 0 stands for no region.
     */
    Subtract: (damage: number, repaired: number, taken: number) => void;
  };
  export type CursorImage = Record<'width' | 'height' | 'xhot' | 'yhot' | 'cursorSerial', number> & {
    cursorImage: Buffer;
  };
  export type Fixes = {
    /**
     * The region starts empty. Damage.Subtract can fill it, and FetchRegion then reads its
     * rectangles.
     */
    CreateRegion: (region: number, rectangles: []) => void;
    FetchRegion: (
      region: number,
      answer: Answer<{ rectangles: { x: number; y: number; width: number; height: number }[] }>,
    ) => void;
    GetCursorImage: (answer: Answer<CursorImage>) => void;
  };
  export type SharedSegment = {
    size: number;
    buffer: Buffer;
    /**
     * The answer carries only the depth, unlike that of GetImage: the pixels go into the segment's
     * buffer, starting at offset.
     */
    getImage: (
      ...given: [drawable: number, ...Part, planes: number, format: number, offset: number, Answer<{ depth: number }>]
    ) => void;
    detach: () => void;
  };
  export type SharedMemory = {
    usable: (answer: Answer<boolean>) => void;
    createSegment: (bytes: number, answer: Answer<SharedSegment>) => void;
  };

  const x11: {
    createClient: (options: object, answer: Answer<Display>) => void;
    /**
     * Masks are single bits, so several are joined with |.
     */
    eventMask: Record<'SubstructureNotify' | 'SubstructureRedirect' | 'StructureNotify' | 'PropertyChange', number>;
  };
  export default x11;
}
