export { createProjects } from './createProjects';
export { Projects } from './dialog/Projects';
