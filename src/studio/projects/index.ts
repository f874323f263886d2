export { createProjects, useProjects } from './createProjects';
export { Projects } from './dialog/Projects';
export { createWorkspacePatch } from './workspacePatch';
