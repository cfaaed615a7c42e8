/** The platform as the page names it; "darwin" where it doesn't. */
export const runtimePlatform = (): string => globalThis.navigator?.platform || "darwin";

export const isApplePlatform = (platform: string): boolean => /mac|darwin|iphone|ipad|ipod/i.test(platform);
