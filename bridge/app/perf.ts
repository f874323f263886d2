import { call, type Result, shapedAcknowledged } from '../declaration';

/** In percent of the whole computer, and in memory that no other process shares; -1 where nothing was measured. */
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
    /** Since the sample before. `mainOverheadMs` is what it has cost the host. */
    sample: call<undefined, Result<LoadSample & { mainOverheadMs: number }>>(),
    end: call<undefined, ProfileFile>(),
    reveal: call<undefined, ProfileFile>(),
    write: shapedAcknowledged(profileLines),
  },
};
