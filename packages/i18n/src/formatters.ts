import type { Locale } from "./locale.ts";

/** Numbers and dates as the readers of one language write them. */
export interface Formatters {
  /** Without thousands separators, unless the options ask for them. */
  number(value: number, options?: Intl.NumberFormatOptions): string;
  date(value: Date, options?: Intl.DateTimeFormatOptions): string;
  /** A fraction as whole per cent: 0.256 is 26%. */
  percent(value: number): string;
}

const numberFormats = new Map<string, Intl.NumberFormat>();
const dateFormats = new Map<string, Intl.DateTimeFormat>();
const WHOLE_PERCENT = { style: "percent", maximumFractionDigits: 0 } as const;

export function createFormatters(locale: Locale): Formatters {
  return {
    number: (value, options) => numberFormatOf(locale, options).format(value),
    date: (value, options) => dateFormatOf(locale, options).format(value),
    percent: (value) => numberFormatOf(locale, WHOLE_PERCENT).format(value),
  };
}

function numberFormatOf(locale: Locale, options?: Intl.NumberFormatOptions): Intl.NumberFormat {
  return cached(
    numberFormats,
    cacheKey(locale, options),
    () => new Intl.NumberFormat(locale, { useGrouping: false, ...options }),
  );
}

function dateFormatOf(locale: Locale, options?: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  return cached(dateFormats, cacheKey(locale, options), () => new Intl.DateTimeFormat(locale, options));
}

function cacheKey(locale: Locale, options?: object): string {
  return options ? `${locale} ${JSON.stringify(options)}` : locale;
}

/** Formatters are dear to make and used on every redraw, so each is made once. */
function cached<Format>(formats: Map<string, Format>, key: string, make: () => Format): Format {
  let format = formats.get(key);
  if (!format) {
    format = make();
    formats.set(key, format);
  }
  return format;
}
