import { call, type Result, shapedAcknowledged } from '../declaration';

/** CPU in percent of the whole computer, and memory that no other process shares; -1 when not measured. */
type KindLoad = { cpuPercent: number; rssMb: number; count: number };
export type LoadSample = {
  processes: Record<'browser' | 'renderer' | 'gpu' | 'utility' | 'ffmpeg', KindLoad>;
  totalCpuPercent: number;
  totalRssMb: number;
  gpuMemoryMb: number;
};
type ProfileFile = Result<{ filePath: string }>;

const profileLines = (lines: unknown) => ({ lines: Array.isArray(lines) ? lines : [lines] });

export const perf = {
  domain: 'perf',
  members: {
    begin: call<undefined, ProfileFile>(),
    /** The load since the previous sample. `mainOverheadMs` is the time that sampling took in the host. */
    sample: call<undefined, Result<LoadSample & { mainOverheadMs: number }>>(),
    end: call<undefined, ProfileFile>(),
    reveal: call<undefined, ProfileFile>(),
    write: shapedAcknowledged(profileLines),
  },
};
