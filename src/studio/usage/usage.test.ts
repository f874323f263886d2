import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { BroadcastReport, UsageEvent, UsageSession } from '../../../bridge/analytics';
import { createTextSource } from '../composition';
import { createArea, createRuntime, createStore, patch, type StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import { createUsage } from './createUsage';
