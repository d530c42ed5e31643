import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";

/** Something small that flies about for a while. Whoever shows it moves it and lets it age. */
export class Particle {
  /** In metres from where its system is. */
  readonly position = Point3d.createZero();
  /** In metres per second. */
  readonly velocity: Vector3d;
  /** In seconds. */
  age = 0;
  /** In seconds. */
  readonly lifetime: number;
  /** In metres. */
  readonly size: number;
  /** From 0 (opaque) to 255. */
  transparency = 0;

  constructor(velocity: Vector3d, lifetime: number, size: number) {
    this.velocity = velocity;
    this.lifetime = lifetime;
    this.size = size;
  }

  get x(): number {
    return this.position.x;
  }

  get y(): number {
    return this.position.y;
  }

  get z(): number {
    return this.position.z;
  }

  get isExpired(): boolean {
    return this.age >= this.lifetime;
  }
}

/** Emits particles from one point in all directions. The ranges may be changed before that. */
export class ParticleEmitter {
  /** In metres per second. */
  readonly speedRange = Range1d.createXX(1, 2);
  /** In seconds. */
  readonly lifetimeRange = Range1d.createXX(5, 10);
  /** In metres. */
  readonly sizeRange = Range1d.createXX(0.2, 1);
  readonly numParticlesRange = Range1d.createXX(1600, 2200);

  emit(): Particle[] {
    const { low, high } = this.numParticlesRange;
    const count = Math.floor(low + Math.random() * (high - low + 1));
    return Array.from({ length: count }, () => this.createParticle());
  }

  private createParticle(): Particle {
    const [x, y, z] = [0, 0, 0].map(() => 2 * Math.random() - 1);
    const direction = Vector3d.create(x, y, z).normalize() ?? Vector3d.unitZ();
    const velocity = direction.scale(pick(this.speedRange));
    return new Particle(velocity, pick(this.lifetimeRange), pick(this.sizeRange));
  }
}

/** Returns a random number of a range. */
const pick = ({ low, high }: Range1d): number => low + Math.random() * (high - low);
