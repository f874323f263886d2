export const STAGES = [
  { id: 'session', label: 'Account session', doing: 'Checking your sign-in', done: 'Signed in' },
  { id: 'hardware', label: 'Hardware check', doing: 'Testing your video encoders', done: 'Ready' },
  { id: 'workspace', label: 'Studio services', doing: 'Loading your workspace', done: 'Ready' },
] as const;
export type StageId = (typeof STAGES)[number]['id'];

/** The part of the bar that belongs to a stage. */
export const STAGE_SLICE: Record<StageId, { from: number; to: number }> = {
  session: { from: 0.06, to: 0.4 },
  hardware: { from: 0.4, to: 0.72 },
  workspace: { from: 0.72, to: 0.96 },
};

export const firstFill = (stage: StageId, lastShown: number): number => Math.max(lastShown, STAGE_SLICE[stage].from);

/** The length of a stage is unknown, so the bar slows down and never reaches the end of the stage. */
export const nextFill = (stage: StageId, fill: number): number => fill + (STAGE_SLICE[stage].to - fill) * 0.05;
