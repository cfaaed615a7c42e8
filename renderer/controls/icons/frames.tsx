import type { ReactNode, SVGProps } from "react";
import { classes } from "../classes.ts";

/** What every icon takes: its size in pixels, and anything else that the drawing element should carry. */
export type IconProps = SVGProps<SVGSVGElement> & { size?: number };

/** Lines in the colour of the text around them, on a grid of 16 x 16. */
export function StrokeIcon({ size = 16, className, children, ...rest }: IconProps) {
  return (
    <svg
      aria-hidden="true"
      className={classes("icon", className)}
      width={size}
      height={size}
      viewBox="0 0 16 16"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.5}
      strokeLinecap="round"
      strokeLinejoin="round"
      {...rest}
    >
      {children}
    </svg>
  );
}

/** Solid shapes in the colour of the text around them. */
function FillIcon(props: IconProps) {
  return <StrokeIcon fill="currentColor" stroke="none" {...props} />;
}

interface GlyphIconProps extends IconProps {
  glyphSize?: number;
  viewWidth?: number;
  italic?: boolean;
}

/** Letters as musicians write them. `size` is the height; longer texts take a wider `viewWidth`. */
function GlyphIcon({
  size = 16,
  className,
  glyphSize = 9,
  viewWidth = 16,
  italic = false,
  children,
  ...rest
}: GlyphIconProps) {
  return (
    <svg
      aria-hidden="true"
      className={classes("icon", className)}
      width={(size * viewWidth) / 16}
      height={size}
      viewBox={`0 0 ${viewWidth} 16`}
      {...rest}
    >
      <text
        x={viewWidth / 2}
        y={8.5}
        textAnchor="middle"
        dominantBaseline="central"
        fontSize={glyphSize}
        fontWeight={600}
        fontStyle={italic ? "italic" : undefined}
        fill="currentColor"
      >
        {children}
      </text>
    </svg>
  );
}

export function Dot({ cx, cy, r = 1.1, fill = "currentColor" }: Record<"cx" | "cy", number> & DotLook) {
  return <circle cx={cx} cy={cy} r={r} fill={fill} stroke="none" />;
}

interface DotLook {
  r?: number;
  fill?: string;
}

/** A note head: the same tilt in every icon. */
export function NoteHead({ cx, cy, r = 2.5, fill = "currentColor" }: Record<"cx" | "cy", number> & DotLook) {
  return (
    <ellipse
      cx={cx}
      cy={cy}
      rx={r}
      ry={r * 0.76}
      transform={`rotate(-20 ${cx} ${cy})`}
      fill={fill}
      stroke="none"
    />
  );
}

/** An accent colour that turns grey together with a disabled icon. */
export function brandTint(name: "teal" | "amber" | "crimson"): string {
  return `var(--qv-icon-monochrome, var(--qv-brand-${name}))`;
}

/** An icon whose row in the table is its drawing alone. Text stands for the data of one path. */
export function strokeIcon(drawing: ReactNode, defaultSize = 16) {
  const content = typeof drawing === "string" ? <path d={drawing} /> : drawing;
  return ({ size = defaultSize, ...props }: IconProps) => (
    <StrokeIcon size={size} {...props}>
      {content}
    </StrokeIcon>
  );
}

export function fillIcon(drawing: ReactNode, viewBox = "0 0 16 16") {
  return (props: IconProps) => (
    <FillIcon viewBox={viewBox} {...props}>
      {drawing}
    </FillIcon>
  );
}

export function glyphIcon(text: string, glyphSize: number, viewWidth: number, italic = false) {
  return (props: IconProps) => (
    <GlyphIcon glyphSize={glyphSize} viewWidth={viewWidth} italic={italic} {...props}>
      {text}
    </GlyphIcon>
  );
}
