/** How bright a struck pad or key shines, 0 to 1; fully without a velocity (0 to 127). */
export const ledIntensity = (velocity?: number): number =>
  velocity === undefined ? 1 : 0.45 + 0.55 * Math.min(1, Math.max(0, velocity / 127));
