/**
 * The codes of systems of longitude and latitude that some programs call otherwise than the registry. Without the prefix,
 * and in small letters and digits alone.
 */
const otherNames: Readonly<Record<string, number>> = {
  ainelabd1970: 4204,
  australian1966: 4202,
  australian1984: 4203,
  belge1972: 4313,
  bogota: 4218,
  camacupa: 4220,
  cgrs1993: 6311,
  chathamisland1971: 4672,
  corregoalegre: 4225,
  csg1967: 4623,
  dealulpiscului1933: 4316,
  deutscheshauptdreiecksnetz: 4314,
  dos714: 4710,
  estonia1992: 4133,
  european1950: 4230,
  european1950ed77: 4154,
  europeanlibyandatum1979: 4159,
  fatuiva1972: 4688,
  fd1954: 4741,
  fd1958: 4132,
  fortdesaix: 4625,
  ggrs1987: 4121,
  grandcayman1959: 4723,
  gunungsegara: 4613,
  gunungsegarajakarta: 4820,
  hungarian1972: 4237,
  hutzushan: 4236,
  ig052012intermediatecrs: 6990,
  indonesian1974: 4238,
  israel: 4141,
  jamaica1969: 4242,
  karbala1979polservice: 4743,
  kerguelenisland1949: 4698,
  kertau: 4245,
  koreandatum1985: 4162,
  kuwaitoilcompany: 4246,
  littlecayman1961: 4726,
  maupiti1983: 4692,
  moorea1987: 4691,
  nad1927cgq77: 4609,
  nad1927definition1976: 4608,
  newzealand1949: 4272,
  northamerican1927: 4267,
  northamerican1983csrs: 4617,
  osgb1936: 4277,
  pdo1993: 4134,
  picodelasnieves: 4728,
  portosanto1936: 4615,
  provisionalsamerican1956: 4248,
  prs1992: 4683,
  pulkovo1942adj1958: 4179,
  pulkovo1942adj1983: 4178,
  qnd1995: 4614,
  rt1990: 4124,
  sad196996: 5527,
  sainteanne: 4622,
  selvagemgrande1938: 4616,
  southamerican1969: 4618,
  tahaa1954: 4629,
  tahiti1952: 4628,
  tahiti1979: 4690,
  tananarive1925: 4297,
  tananarive1925paris: 4810,
  ukraine2000: 5561,
  wgs1972: 4322,
  wgs1972be: 4324,
};

interface Named {
  readonly name: string;
  readonly proj4: string;
}

let codes: Map<string, number> | undefined;

/** Finds the code of a system of longitude and latitude by its name, which programs write in different ways. */
export function findGeographicCode(name: string, definitions: ReadonlyMap<number, Named>): number | undefined {
  if (!codes) {
    codes = new Map(Object.entries(otherNames));
    for (const [code, { name, proj4 }] of definitions) {
      const key = simplify(name);
      if (proj4.includes("+proj=longlat") && !codes.has(key)) codes.set(key, code);
    }
  }
  return codes.get(simplify(name));
}

/** "CH1903+" is another system than "CH1903". */
const simplify = (name: string) =>
  name
    .replace(/^GCS_/i, "")
    .toLowerCase()
    .replace(/[^a-z0-9+]/g, "");
