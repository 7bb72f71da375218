// A picture of a list: one element that decodes beside the app's thread, where an image view would be several.

import { type CSSProperties, useLayoutEffect, useRef } from "react";

const mostPixels = 100_000_000;

/** Whether the system decodes pictures beside the app, which none of them can hold up then. */
export const isDecodedOutside: boolean = false;

export interface PictureProps {
  /** An address that the page can load. */
  source: string;
  width: number;
  height: number;
  radius?: number;
  /** The colour of a line around it, which is a part of its size. */
  border?: string;
  /** It cannot be shown, or not without holding up the window. */
  onError?: () => void;
}

/** It fills its box, and what does not fit is cut off. People hear nothing of it: what is beside it says the same. */
export function Picture({ source, width, height, radius = 0, border, onError }: PictureProps) {
  const image = useRef<HTMLImageElement>(null);
  // Covers are made for paper, and some are see-through. Paper without its picture would glare in the dark.
  useLayoutEffect(() => {
    const element = image.current;
    if (!element || source.startsWith("data:image/svg")) return;
    const layPaper = () => {
      element.style.background = "white";
      // Its size is known before it is decoded, which takes 4 bytes for each pixel. Drives and backups hold any size.
      if (element.naturalWidth * element.naturalHeight > mostPixels) element.removeAttribute("src");
    };
    element.style.background = "rgba(128,128,128,0.15)";
    element.addEventListener("load", layPaper);
    return () => element.removeEventListener("load", layPaper);
  }, [source]);
  const style: CSSProperties = {
    display: "block",
    // As every view of the app: what comes later lies above.
    position: "relative",
    boxSizing: "border-box",
    objectFit: "cover",
    width,
    height,
    borderRadius: radius,
    border: border && `1px solid ${border}`,
  };
  return (
    <img ref={image} src={source} alt="" decoding="async" draggable={false} style={style} onError={onError} />
  );
}

export interface WholePictureProps {
  source: string;
  /** The accessible name. */
  label: string;
  onLoad: (size: { width: number; height: number }) => void;
  onError: () => void;
}

/** As large as it fits into the view around it. It is decoded at once, also out of sight, and so never comes in blank. */
export function WholePicture({ source, label, onLoad, onError }: WholePictureProps) {
  return (
    <img
      src={source}
      alt={label}
      draggable={false}
      style={{ position: "absolute", width: "100%", height: "100%", objectFit: "contain" }}
      onLoad={({ currentTarget: image }) => {
        image.decode().catch(() => {});
        onLoad({ width: image.naturalWidth, height: image.naturalHeight });
      }}
      onError={onError}
    />
  );
}
