export { createProgram, type Program } from './createProgram';
export { type OnAir, sourceIdsOnAir, type TransitionKind } from './takeModel';
