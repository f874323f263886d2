export { openWorkspace } from './openWorkspace';
export { reopenedCanvas } from './restoreCanvas';
export { loadWebinarStage, saveWebinarStage, type WebinarStage } from './webinarStage';
export { createWorkspacePatch } from './workspacePatch';
export { createWorkspaceSaving } from './workspaceSaving';
