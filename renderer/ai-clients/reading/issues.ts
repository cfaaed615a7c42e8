import type { ConversionWarning, ValidationIssue } from "@quavrelle/model";

/*
 * What is wrong with the song, as clients receive it.
 */

export const describeIssue = ({ severity, code, params, location }: ValidationIssue) => ({
  severity,
  code,
  params: params ?? null,
  location: location ?? null,
});

export const describeWarning = ({ category, code, params, count, sampleLocations }: ConversionWarning) => ({
  category,
  code,
  params: params ?? null,
  count,
  sampleLocations,
});
