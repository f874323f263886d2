export { createProjects, useProjects } from './createProjects';
export { Projects } from './dialog/Projects';
