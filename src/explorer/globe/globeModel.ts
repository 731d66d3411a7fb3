// Where things are on the globe, and where they are seen. Its radius is 1; x points right, y up, z towards the viewer.

export interface Point {
  x: number;
  y: number;
  z: number;
}

/** How far the globe is turned, in radians. */
export interface View {
  yaw: number;
  pitch: number;
}

export interface Located {
  lat: number | undefined;
  lon: number | undefined;
}

const RADIANS = Math.PI / 180;

export function pointAt(lat: number, lon: number): Point {
  const [up, round] = [lat * RADIANS, (lon + 180) * RADIANS];
  return { x: -Math.cos(up) * Math.cos(round), y: Math.sin(up), z: Math.cos(up) * Math.sin(round) };
}

export const isPlaced = <Thing extends Located>(thing: Thing): thing is Thing & { lat: number; lon: number } =>
  thing.lat !== undefined && thing.lon !== undefined;

/** Turned so that most of these are in front. */
export function viewOf(places: readonly { lat: number; lon: number }[]): View {
  const mean = (name: 'lat' | 'lon') => places.reduce((sum, place) => sum + place[name], 0) / places.length;
  return { yaw: Math.PI / 2 - (mean('lon') + 180) * RADIANS, pitch: within(0.9, mean('lat') * RADIANS) };
}

export const within = (limit: number, value: number) => Math.max(-limit, Math.min(limit, value));

/** 0 up to one value, 1 from the other on, and a soft slope between. */
export function smoothstep(from: number, to: number, value: number): number {
  const share = Math.min(1, Math.max(0, (value - from) / (to - from)));
  return share * share * (3 - 2 * share);
}

/** In radii of the globe. */
const DISTANCE = 3.1;
const FIELD_OF_VIEW = 40 * RADIANS;

/** What the camera sees of a point. */
export interface Sight {
  /** In pixels. */
  x: number;
  y: number;
  /** 1 in front, 0 at the side, -1 behind. */
  z: number;
  /** 1 in the middle of the disc, 0 at its rim, below that hidden by it. */
  facing: number;
}

export interface Camera {
  see: (point: Point) => Sight;
  /** The same written into one that is there already: thousands a frame would keep the garbage collector busy. */
  look: (point: Point, into: Sight) => Sight;
  /** Whether the globe does not hide a point of its ground: much quicker than to see it. */
  isInFront: (point: Point) => boolean;
}

/** The radius of the disc, in pixels. */
export const discRadius = (size: number) => scaleOf(size) / Math.sqrt(DISTANCE ** 2 - 1);

const scaleOf = (size: number) => size / 2 / Math.tan(FIELD_OF_VIEW / 2);

export function cameraOf({ yaw, pitch }: View, width: number, height: number): Camera {
  const [cosYaw, sinYaw, cosPitch, sinPitch] = [Math.cos(yaw), Math.sin(yaw), Math.cos(pitch), Math.sin(pitch)];
  const scale = scaleOf(Math.min(width, height));
  const look = (point: Point, into: Sight) => {
    const x = point.x * cosYaw + point.z * sinYaw;
    const front = point.z * cosYaw - point.x * sinYaw;
    const y = point.y * cosPitch - front * sinPitch;
    const z = point.y * sinPitch + front * cosPitch;
    const away = DISTANCE - z;
    into.x = width / 2 + (x * scale) / away;
    into.y = height / 2 - (y * scale) / away;
    into.z = z;
    into.facing = (z * DISTANCE - 1) / Math.sqrt(x * x + y * y + away * away);
    return into;
  };
  const see = (point: Point) => look(point, { x: 0, y: 0, z: 0, facing: 0 });
  const isInFront = ({ x, y, z }: Point) => y * sinPitch + (z * cosYaw - x * sinYaw) * cosPitch > 1 / DISTANCE;
  return { see, look, isInFront };
}

/** A line from one point to another, the higher the longer it is; by the share of the way. */
export function arcBetween(from: Point, to: Point, lift: number): (share: number) => Point {
  const angle = Math.acos(within(1, from.x * to.x + from.y * to.y + from.z * to.z));
  const sum = { x: from.x + to.x, y: from.y + to.y, z: from.z + to.z };
  const height = (1 + lift * angle) / (Math.hypot(sum.x, sum.y, sum.z) || 1);
  return (share) => {
    const [first, middle, last] = [(1 - share) ** 2, 2 * share * (1 - share) * height, share ** 2];
    return {
      x: first * from.x + middle * sum.x + last * to.x,
      y: first * from.y + middle * sum.y + last * to.y,
      z: first * from.z + middle * sum.z + last * to.z,
    };
  };
}

// --- Names of countries

export interface Name {
  /** Its place on the globe, as it is seen. */
  at: Sight;
  /** Half of its width, in pixels. */
  half: number;
  /** The larger one keeps its place. */
  count: number;
}

/** The middle of a name, and how clearly it is seen. */
export interface NamePlace {
  x: number;
  y: number;
  opacity: number;
}

const ABOVE = 16;
const ROW = 17;
const MOST_SHIFT = 46;
const EDGE = 2;

/** Places names above their countries. Undefined for those that nobody could read: hidden, crowded out, or cut off. */
export function placeNames(names: readonly Name[], nodes: readonly Sight[], width: number, height: number): (NamePlace | undefined)[] {
  const taken = nodes.filter(({ facing }) => facing > 0.1).map(({ x, y }) => ({ x, y, half: -1, reach: 11 }));
  const places = new Map<Name, NamePlace>();
  const bySize = [...names].sort((a, b) => b.count - a.count || b.at.y - a.at.y);
  for (const name of bySize) {
    const { x, half } = { x: name.at.x, half: name.half };
    const opacity = smoothstep(0.22, 0.5, name.at.facing);
    if (opacity <= 0.01) continue;
    const home = name.at.y - ABOVE;
    let y = home;
    const isTaken = () => taken.some((one) => Math.abs(one.x - x) < one.half + half + 6 && Math.abs(one.y - y) < one.reach);
    while (home - y <= MOST_SHIFT && isTaken()) y -= ROW;
    const isInside = x - half >= EDGE && x + half <= width - EDGE && y >= 8 && y <= height - 8;
    if (home - y > MOST_SHIFT || !isInside) continue;
    taken.push({ x, y, half, reach: ROW });
    places.set(name, { x, y, opacity });
  }
  return names.map((name) => places.get(name));
}
