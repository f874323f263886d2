export { createSystems, switchBlockerOf, useSystems } from './createSystems';
export { withSystem } from './exchange';
