export { openWorkspace } from './openWorkspace';
export { createWorkspacePatch } from './workspacePatch';
export { createWorkspaceSaving } from './workspaceSaving';
