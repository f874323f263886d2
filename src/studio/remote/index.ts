export * from './attendees';
export * from './productionInvite';
export * from './relay';
export * from './relayRecords';
export * from './remoteLayers';
export * from './state';
