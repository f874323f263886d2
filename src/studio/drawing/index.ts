export * from './picturePlacement';
export * from './programLayers';
export * from './stage';
