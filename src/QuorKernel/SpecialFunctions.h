// Functions that integrals and equations lead to, in decimal numbers. NaN where there is no real value.
#pragma once

double SineIntegral(double x);
double CosineIntegral(double x);
double FresnelSine(double x);
double FresnelCosine(double x);
double ImaginaryErrorFunction(double x);
double InverseErrorFunction(double x);
double LogarithmicIntegral(double x);
double EllipticK(double m);
double EllipticE(double m);
double EllipticF(double angle, double m);
double ProductLogarithm(double x);
