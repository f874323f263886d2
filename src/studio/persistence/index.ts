export { restoredWorkspace } from './createInitialStudioState';
export { openWorkspace } from './openWorkspace';
export { loadWebinarStage, saveWebinarStage, type WebinarStage } from './webinarStage';
export { createWorkspacePatch, type WorkspacePatch } from './workspacePatch';
export { createWorkspaceSaving } from './workspaceSaving';
