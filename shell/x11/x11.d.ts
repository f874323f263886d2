/** The calls of the X client library that the shell uses. */
declare module 'x11' {
  type Answer<Value> = (error: Error | null, value: Value) => void;

  export type XEvent = {
    name: string;
    wid: number;
    parent: number;
    atom: number;
    width: number;
    height: number;
    overrideRedirect: boolean | number;
  };
  export type Property = { type: number; format: number; data: Buffer };

  export type XClient = {
    atoms: Record<string, number>;
    AllocID: () => number;
    CreateWindow: (...given: unknown[]) => void;
    ChangeWindowAttributes: (window: number, values: { eventMask: number }) => void;
    ConfigureWindow: (window: number, values: { x?: number; y?: number; width?: number; height?: number }) => void;
    ReparentWindow: (window: number, parent: number, x: number, y: number) => void;
    MapWindow: (window: number) => void;
    InternAtom: (onlyIfExists: boolean, name: string, answer: Answer<number>) => void;
    ChangeProperty: (
      mode: 0,
      window: number,
      name: number,
      type: number,
      format: 8 | 16 | 32,
      data: Buffer | number[],
    ) => void;
    GetProperty: (
      remove: 0,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      answer: Answer<Property>,
    ) => void;
    SendEvent: (window: number, propagate: boolean, mask: number, event: Buffer) => void;
    require: <Extension>(name: string, answer: Answer<Extension>) => void;
    terminate: () => void;
    on: {
      (name: 'event', listener: (event: XEvent) => void): void;
      (name: 'error' | 'end', listener: (error: Error) => void): void;
    };
  };
  export type Display = { client: XClient; screen: { root: number; pixel_width: number; pixel_height: number }[] };

  export type RandR = {
    QueryVersion: (major: number, minor: number, answer: Answer<unknown>) => void;
    SelectInput: (window: number, mask: number) => void;
    GetScreenResourcesCurrent: (window: number, answer: Answer<{ outputs: number[] }>) => void;
    GetOutputInfo: (
      output: number,
      time: number,
      answer: Answer<{ crtc: number; connection: number; name: string }>,
    ) => void;
    GetCrtcInfo: (
      crtc: number,
      time: number,
      answer: Answer<{ x: number; y: number; width: number; height: number }>,
    ) => void;
  };
  export type Resources = {
    QueryClientIds: (asked: { client: number; mask: number }[], answer: Answer<{ value: number[] }[]>) => void;
  };

  const x11: {
    createClient: (options: object, answer: Answer<Display>) => void;
    eventMask: Record<'SubstructureNotify' | 'SubstructureRedirect' | 'StructureNotify' | 'PropertyChange', number>;
  };
  export default x11;
}
