import './missing-features.ts';
import { cleanup } from '@testing-library/react';
import { afterEach } from 'vitest';

// Imported by every test that renders: what one test showed must not be found by the next.
afterEach(cleanup);
