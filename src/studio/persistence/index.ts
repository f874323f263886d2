export { openWorkspace } from './openWorkspace';
export { loadWebinarStage, saveWebinarStage, type WebinarStage } from './webinarStage';
export { createWorkspacePatch } from './workspacePatch';
export { createWorkspaceSaving } from './workspaceSaving';
