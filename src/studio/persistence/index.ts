export { restoredWorkspace } from './createInitialStudioState';
export { openWorkspace } from './openWorkspace';
export { createWorkspaceSaving } from './workspaceSaving';
