export { createUsage } from './createUsage';
