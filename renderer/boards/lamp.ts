import { clamp } from "@quavrelle/model";
/** How bright a struck pad or key shines, 0 to 1; fully without a velocity (0 to 127). */
export const ledIntensity = (velocity?: number): number =>
  velocity === undefined ? 1 : 0.45 + 0.55 * clamp(velocity / 127, 0, 1);
