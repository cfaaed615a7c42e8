import { vi } from "vitest";

// Runs before every unit test file. They share a process, and what the last test of one replaced (the platform, the
// temporary folder, the clock when it failed) would be there while the next one loads.
vi.unstubAllEnvs();
vi.unstubAllGlobals();
vi.useRealTimers();
