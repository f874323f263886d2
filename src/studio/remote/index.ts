export * from './productionInvite';
export * from './relayRecords';
