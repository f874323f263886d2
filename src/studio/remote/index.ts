export * from './attendees';
export * from './guestChannels';
export * from './relay';
export * from './relayRecords';
export * from './remoteLayers';
