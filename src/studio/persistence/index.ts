export { restoredWorkspace } from './createInitialStudioState';
export { openWorkspace } from './openWorkspace';
export { createWorkspacePatch, type WorkspacePatch } from './workspacePatch';
export { createWorkspaceSaving } from './workspaceSaving';
