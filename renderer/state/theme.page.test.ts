import { expect, test, vi } from "vitest";
import { initTheme, readResolvedTheme, type ThemeSetting } from "./theme.ts";

test("the window follows the system only while the user leaves it to the system", () => {
  const preference = Object.assign(new EventTarget(), { matches: false });
  vi.spyOn(window, "matchMedia").mockReturnValue(preference as MediaQueryList);
  const systemTurns = (dark: boolean) => {
    preference.matches = dark;
    preference.dispatchEvent(new Event("change"));
    return readResolvedTheme();
  };
  let setting: ThemeSetting = "system";
  const stop = initTheme(() => setting);
  expect(readResolvedTheme()).toBe("light");
  expect(systemTurns(true)).toBe("dark");
  setting = "dark";
  expect(systemTurns(false)).toBe("dark");
  setting = "system";
  expect(systemTurns(false)).toBe("light");
  stop();
  expect(systemTurns(true)).toBe("light");
  vi.restoreAllMocks();
});
